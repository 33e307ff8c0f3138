/*
 * Builds what works inside a folder: project settings, the file index and the terminals. A
 * terminal belongs to a connection, so its output and exit code go straight to that connection and
 * not through the broadcasts.
 */
import { ProjectSettings } from "../../workspaces/project/project-settings.ts";
import { TerminalManager } from "../../workspaces/terminals/terminal-manager.ts";
import { FileIndex } from "../../workspaces/view/file-index.ts";
import type { Area } from "../area.ts";
import type { Connection } from "../clients/connection.ts";
import { folderFileHandlers } from "../handlers/folder-files.ts";
import { gitHandlers } from "../handlers/git.ts";
import { terminalHandlers } from "../handlers/terminals.ts";
import type { Services } from "../services.ts";

export interface FolderContentServices {
  /** Only what callers see of them, so that tests can play them. */
  readonly projectSettings: Pick<ProjectSettings, keyof ProjectSettings>;
  readonly fileIndex: FileIndex;
  readonly terminals: TerminalManager<Connection>;
}

export const folderContent: Area = {
  handlers: [folderFileHandlers, gitHandlers, terminalHandlers],
  build,
};

function build(services: Services): FolderContentServices {
  return {
    projectSettings: new ProjectSettings(),
    fileIndex: new FileIndex(),
    terminals: new TerminalManager({
      data: ({ rpc }, terminalId, data) => rpc.emit("terminals.data", { terminalId, data }),
      exit: ({ rpc }, terminalId, code) => rpc.emit("terminals.exit", { terminalId, code }),
      // Both must hold: the connection is still open, and it is still signed in as the same user.
      // One that stayed open but changed from user A to user B gives false for A. The set is
      // looked up late, because the clients area is built after this one.
      isThere: (connection, userId) =>
        services.connections.has(connection) && connection.auth?.user.id === userId,
      // Lets the manager see that a client does not keep up with what it is sent.
      isBehind: (connection) => connection.isBehind,
    }),
  };
}
