import type { HooksConfig } from "@velmora/protocol/settings";
import type { WorkspaceDiff } from "@velmora/protocol/workspace-view";
import type { FoldersPort } from "../../agent/ports.ts";
import type { FirstVersion } from "../../checkpoints/checkpoints.ts";
import type { PermissionRules } from "../../permissions/permission-decision.ts";
import { repositorySnapshot } from "../../workspaces/git/repository-snapshot.ts";
import { type CodeContextOptions, codeContext } from "../../workspaces/project/code-context.ts";
import { ProjectSettings } from "../../workspaces/project/project-settings.ts";
import { TerminalManager } from "../../workspaces/terminals/terminal-manager.ts";
import { FileIndex } from "../../workspaces/view/file-index.ts";
import { sessionDiff } from "../../workspaces/view/session-diff.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import type { Area } from "../area.ts";
import type { Connection } from "../clients/connection.ts";
import { folderFileHandlers } from "../handlers/folder-files.ts";
import { gitHandlers } from "../handlers/git.ts";
import { terminalHandlers } from "../handlers/terminals.ts";
import type { Services } from "../services.ts";

export interface FolderContentServices {
  readonly folderContent: FolderContent;
  readonly terminals: TerminalManager<Connection>;
}

/** What an open folder says about itself, as far as the person trusts it, and what is in it. */
export interface FolderContent {
  /** The rules of its own settings files. */
  projectRules(workspace: Workspace, claudeCode: boolean): Promise<PermissionRules>;
  /** The hooks of the same files, one configuration for each that has any. */
  projectHooks(workspace: Workspace, claudeCode: boolean): Promise<readonly HooksConfig[]>;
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
  /** The paths of its files that fit best. */
  findFiles(workspace: Workspace, query: string): Promise<string[]>;
}

export const folderContent: Area = {
  handlers: [folderFileHandlers, gitHandlers, terminalHandlers],
  build,
};

function build(services: Services): FolderContentServices {
  const settings = new ProjectSettings();
  const files = new FileIndex();
  return {
    folderContent: {
      projectRules: (workspace, claudeCode) => settings.rules(workspace, claudeCode),
      projectHooks: (workspace, claudeCode) => settings.hooks(workspace, claudeCode),
      rememberProjectRule: (workspace, rule) => settings.rememberRule(workspace, rule),
      codeContext,
      repositorySnapshot,
      changesSince: sessionDiff,
      findFiles: (workspace, query) => files.findFiles(workspace, query),
    },
    terminals: new TerminalManager({
      data: ({ rpc }, terminalId, data) => rpc.emit("terminals.data", { terminalId, data }),
      exit: ({ rpc }, terminalId, code) => rpc.emit("terminals.exit", { terminalId, code }),
      isThere: (connection, userId) =>
        services.connections.has(connection) && connection.auth?.user.id === userId,
      isBehind: (connection) => connection.isBehind,
    }),
  };
}
