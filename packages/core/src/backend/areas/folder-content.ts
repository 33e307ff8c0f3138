import type { WorkspaceDiff } from "@velmora/protocol/workspace-view";
import type { FoldersPort } from "../../agent/ports.ts";
import type { FirstVersion } from "../../checkpoints/checkpoints.ts";
import type { PermissionRules } from "../../permissions/permission-decision.ts";
import type { GlobalInstructions, InstructionReader } from "../../prompts/instruction-files.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import type { Area } from "../area.ts";
import type { Connection } from "../clients/connection.ts";
import type { Services } from "../services.ts";
import { noFolder } from "./folders.ts";

export interface FolderContentServices {
  readonly folderContent: FolderContent;
  readonly terminals: Terminals;
}

/** What an open folder says about itself, as far as the person trusts it. */
export interface FolderContent {
  /** The rules of its own settings files. */
  projectRules(workspace: Workspace, claudeCode: boolean): Promise<PermissionRules>;
  /** Adds an allow rule to them. */
  rememberProjectRule(workspace: Workspace, rule: string): Promise<void>;
  codeContext(
    workspace: Workspace,
    options: CodeContextOptions,
  ): ReturnType<FoldersPort["context"]>;
  repositorySnapshot(workspace: Workspace): ReturnType<FoldersPort["git"]>;
  /** How the files differ from these versions: all of them, or the one at the path. */
  changesSince(
    workspace: Workspace,
    versions: readonly FirstVersion[],
    path: string | null,
  ): Promise<WorkspaceDiff>;
}

export interface CodeContextOptions {
  /** What kind of folder it is, in words for the model. */
  readonly kind: string;
  readonly scratch: boolean;
  readonly additionalDirectories: readonly string[];
  /** Reads the files that hold for every folder. */
  readonly host: InstructionReader;
  /** Where `~/` leads in them. */
  readonly home: string;
  readonly globals: readonly GlobalInstructions[];
  readonly claudeCode: boolean;
}

export interface Terminals {
  onData(listener: (owner: Connection, terminalId: string, data: string) => void): () => void;
  onExit(
    listener: (owner: Connection, terminalId: string, code: number | null) => void,
  ): () => void;
  /** The connection has closed: nobody sees its terminals any more. */
  detach(connection: Connection): void;
  close(): Promise<void>;
}

export const folderContent: Area = {
  wire,
  build: (): FolderContentServices => ({
    folderContent: {
      projectRules: noFolder,
      rememberProjectRule: noFolder,
      codeContext: noFolder,
      repositorySnapshot: noFolder,
      changesSince: noFolder,
    },
    terminals: {
      onData: () => () => {},
      onExit: () => () => {},
      detach: () => {},
      close: async () => {},
    },
  }),
};

function wire({ terminals }: Services): void {
  terminals.onData(({ rpc }, terminalId, data) => rpc.emit("terminals.data", { terminalId, data }));
  terminals.onExit(({ rpc }, terminalId, code) => rpc.emit("terminals.exit", { terminalId, code }));
}
