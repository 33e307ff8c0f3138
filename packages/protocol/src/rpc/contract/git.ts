import { z } from "zod";
import { Ok, type Procedures } from "../contract-frame.ts";

const InWorkspace = z.object({ workspaceId: z.string() });

export const gitProcedures = {
  "git.branches": {
    input: InWorkspace,
    output: z.object({
      /** Null on a detached head. */
      current: z.string().nullable(),
      branches: z.array(z.string()),
      /** The subject of the latest commit, offered as a pull request's title. */
      lastCommit: z.string().nullable(),
      defaultBranch: z.string().nullable(),
    }),
  },
  "git.checkout": {
    input: InWorkspace.extend({ branch: z.string().min(1).max(250), create: z.boolean() }),
    output: Ok,
  },
  "git.stage": {
    input: InWorkspace.extend({
      paths: z.array(z.string().min(1).max(4096)).max(10_000),
      /** False takes the paths out of the index. */
      staged: z.boolean(),
    }),
    output: Ok,
  },
  "git.commit": {
    input: InWorkspace.extend({ message: z.string().min(1).max(20_000) }),
    output: z.object({ commit: z.string() }),
  },
  "git.push": { input: InWorkspace, output: Ok },
  /** Takes back one hunk; the patch is the file's header lines and that hunk. */
  "git.revertHunk": {
    input: InWorkspace.extend({ patch: z.string().min(1).max(2_000_000) }),
    output: Ok,
  },
  "git.pullRequest": {
    input: InWorkspace.extend({
      title: z.string().min(1).max(256),
      body: z.string().max(60_000),
      base: z.string().max(250).optional(),
    }),
    output: z.object({ url: z.string() }),
  },
} satisfies Procedures;
