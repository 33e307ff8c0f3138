import { z } from "zod";
import {
  DiffCompare,
  GitStatus,
  WorkspaceDiff,
  WorkspaceEntry,
  WorkspaceFile,
} from "../../workspace-view.ts";
import { WorkspaceSummary } from "../../workspaces.ts";
import { Empty, Id, Ok, type Procedures, SearchStatus, TerminalSize } from "../contract-frame.ts";
import { gitProcedures } from "./git.ts";
import { githubProcedures } from "./github.ts";
import { sshProcedures } from "./ssh.ts";

const InWorkspace = z.object({ workspaceId: z.string() });
const InTerminal = z.object({ terminalId: z.string() });
const Path = z.string().min(1).max(4096);
/** Empty text is the workspace's root. */
const PathOrRoot = z.string().max(4096);

/**
 * The folders that people and agents work in, and the machines behind them. Paths inside a workspace
 * are relative to its root, with `/` between folders whatever its platform.
 */
export const workspacesProcedures = {
  "workspaces.list": { input: Empty, output: z.array(WorkspaceSummary) },
  /** With `trust: false`, the person is still to be asked whether they trust a new folder. */
  "workspaces.addLocal": {
    input: z.object({ path: Path, trust: z.boolean().default(true) }),
    output: WorkspaceSummary,
  },
  /** The hosts named in the SSH configuration, as suggestions. */
  "workspaces.sshHosts": { input: Empty, output: z.array(z.string()) },
  "workspaces.addSsh": {
    input: z.object({ host: z.string().min(1).max(255), path: Path }),
    output: WorkspaceSummary,
  },
  "workspaces.addCodespace": {
    input: z.object({ name: z.string().min(1).max(200), trust: z.boolean().optional() }),
    output: WorkspaceSummary,
  },
  /** From here on the folder's own settings, hooks and instructions take effect. */
  "workspaces.trust": { input: Id, output: WorkspaceSummary },
  "workspaces.remove": { input: Id, output: Ok },
  "workspaces.files": {
    input: InWorkspace.extend({ dir: PathOrRoot }),
    output: z.array(WorkspaceEntry),
  },
  "workspaces.findFiles": {
    input: InWorkspace.extend({ query: z.string().max(200) }),
    output: z.array(z.string()),
  },
  "workspaces.readFile": { input: InWorkspace.extend({ path: Path }), output: WorkspaceFile },
  "workspaces.fileBytes": {
    input: InWorkspace.extend({ path: Path }),
    output: z.object({ dataBase64: z.string(), mime: z.string(), size: z.number() }),
  },
  /** Null when the folder is no git repository. */
  "workspaces.gitStatus": { input: InWorkspace, output: GitStatus.nullable() },
  "workspaces.diff": {
    input: InWorkspace.extend({
      path: PathOrRoot.optional(),
      compare: DiffCompare.optional(),
      /** Whose changes to show, for the comparison `session`. */
      sessionId: z.string().optional(),
    }),
    output: WorkspaceDiff,
  },
  /** Finds lines that hold the text as typed; it is no pattern. */
  "workspaces.grep": {
    input: InWorkspace.extend({ query: z.string().min(1).max(200) }),
    output: z.object({
      matches: z.array(z.object({ path: z.string(), line: z.int(), text: z.string() })),
      truncated: z.boolean(),
    }),
  },

  ...sshProcedures,
  ...githubProcedures,
  ...gitProcedures,

  "search.status": { input: Empty, output: SearchStatus },
  "search.test": {
    input: Empty,
    output: z.object({
      engine: z.string(),
      ms: z.number(),
      results: z.array(z.object({ title: z.string(), url: z.string() })),
    }),
  },

  "terminals.open": {
    input: InWorkspace.extend({ cols: TerminalSize, rows: TerminalSize, dir: Path.optional() }),
    output: InTerminal,
  },
  "terminals.write": { input: InTerminal.extend({ data: z.string().max(65_536) }), output: Ok },
  "terminals.resize": {
    input: InTerminal.extend({ cols: TerminalSize, rows: TerminalSize }),
    output: Ok,
  },
  "terminals.close": { input: InTerminal, output: Ok },
  /** Shows a terminal again, from its character `since` on, after its connection went away. */
  "terminals.attach": {
    input: InTerminal.extend({ since: z.int().min(0) }),
    output: z.object({ data: z.string(), truncated: z.boolean() }),
  },
} satisfies Procedures;
