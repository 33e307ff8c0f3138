import { ToolSets, type ToolSetsDeps } from "../context/tool-sets.ts";
import type { ToolsPort } from "../ports.ts";
import { SessionMessages, type SessionMessagesDeps } from "../runs/session-messages.ts";
import { FolderTools, type FolderToolsDeps } from "./folder-tools.ts";
import { type OwnToolsDeps, ownTools } from "./own-tools.ts";

export type SessionToolsDeps = Omit<ToolSetsDeps, "folderTools" | "ownTools"> &
  Omit<OwnToolsDeps, "sessionMessages"> &
  Omit<SessionMessagesDeps, "folders"> &
  FolderToolsDeps &
  Pick<ToolsPort, "authorize">;

/** What a session's model can do, made of the backend's services and of the conversations' own parts. */
export function sessionTools(deps: SessionToolsDeps): ToolsPort {
  const { toolServices, authorize } = deps;
  const sessionMessages = new SessionMessages({ ...deps, folders: toolServices.folders });
  const toolSets = new ToolSets({
    ...deps,
    ownTools: ownTools({ ...deps, sessionMessages }),
    folderTools: new FolderTools(deps),
  });
  return {
    list: toolSets.toolsFor,
    authorize,
    release: async () => {},
    browserChanged: async () => {},
    closeSession: async () => {},
  };
}
