/*
 * Describes the calls for connecting a GitHub account and working with its codespaces. An account
 * is connected in one call with a token, or in steps: the start call gives a `flowId`, which the
 * client sends with each poll while the status is `pending`. Codespaces are opened, created and
 * looked up for machines by repository and optional ref; starting, stopping and deleting go by the
 * codespace's name.
 */
import { z } from "zod";
import { CodespaceMachine, CodespaceSummary, GitHubRepo } from "../../codespaces.ts";
import { WorkspaceSummary } from "../../workspaces.ts";
import { Empty, Ok, type Procedures, Repo } from "../contract-frame.ts";

/**
 * `login` isn't tied to `connected`: the schema takes `{ connected: true }` without a login, so a
 * reader has to handle its absence in either state.
 */
const GitHubStatus = z.object({ connected: z.boolean(), login: z.string().optional() });
const RepoAtRef = z.object({ repo: Repo, ref: z.string().max(250).optional() });
/**
 * The first character must be a letter, digit or underscore; dots and hyphens may only follow. So
 * `a-b1` passes, while `..`, `-a`, `a/b` and empty text are refused, which keeps path steps and
 * option-like words out of the name.
 */
const CodespaceName = z.object({
  name: z
    .string()
    .max(200)
    .regex(/^\w[\w.-]*$/),
});

/** The person's GitHub account and its codespaces. */
export const githubProcedures = {
  "github.status": { input: Empty, output: GitHubStatus },
  "github.connectToken": {
    input: z.object({ token: z.string().min(10).max(500) }),
    output: GitHubStatus,
  },
  "github.deviceStart": {
    input: Empty,
    output: z.object({
      flowId: z.string(),
      userCode: z.string(),
      verificationUri: z.string(),
      /** Seconds to wait between two polls. */
      interval: z.number(),
    }),
  },
  "github.devicePoll": {
    input: z.object({ flowId: z.string() }),
    output: z.object({
      status: z.enum(["pending", "connected", "expired", "denied"]),
      interval: z.number().optional(),
      login: z.string().optional(),
    }),
  },
  "github.disconnect": { input: Empty, output: Ok },
  "github.repos": { input: Empty, output: z.array(GitHubRepo) },

  "codespaces.list": { input: Empty, output: z.array(CodespaceSummary) },
  /** Returns once the repository's codespace, the existing one or a new one, can be worked in. */
  "codespaces.open": {
    input: RepoAtRef.extend({ trust: z.boolean().optional() }),
    output: WorkspaceSummary,
  },
  "codespaces.machines": { input: RepoAtRef, output: z.array(CodespaceMachine) },
  "codespaces.create": {
    input: RepoAtRef.extend({
      machine: z.string().min(1).max(100),
      idleTimeoutMinutes: z.int().min(5).max(240).optional(),
    }),
    output: CodespaceSummary,
  },
  "codespaces.start": { input: CodespaceName, output: Ok },
  "codespaces.stop": { input: CodespaceName, output: Ok },
  "codespaces.delete": { input: CodespaceName, output: Ok },
} satisfies Procedures;
