/*
 * Puts the parts together that supply a session's tools: the shared approval function goes into
 * the person's computer and the own tools, and their results go into the tool sets. What comes out
 * is one port that lists tools, releases the computer and authorizes.
 */
import type { Approve } from "../../tools/approve.ts";
import type { ToolsPort } from "../ports.ts";
import { SessionMessages, type SessionMessagesDeps } from "../sub-agents/session-messages.ts";
import { FolderTools, type FolderToolsDeps } from "./folder-tools.ts";
import { type OwnToolsDeps, ownTools } from "./own-tools.ts";
import { type PersonComputerDeps, personComputer } from "./person-computer.ts";
import { ToolSets, type ToolSetsDeps } from "./tool-sets.ts";

export type SessionToolsDeps = Omit<ToolSetsDeps, "folderTools" | "ownTools"> &
  Omit<OwnToolsDeps, "approve" | "sessionMessages"> &
  Omit<PersonComputerDeps, "approve"> &
  Omit<SessionMessagesDeps, "folders"> &
  FolderToolsDeps &
  Pick<ToolsPort, "authorize">;

/** What a session's model can do, made of the backend's services and of the conversations' own parts. */
export function sessionTools(deps: SessionToolsDeps): ToolsPort {
  const { toolServices, interactions, authorize } = deps;
  // Hands a denial along with the signal, so a stopped response never carries an approval here.
  const approve: Approve = (sessionId, request, signal) =>
    interactions.ask(sessionId, "permission", request, signal, {
      behavior: "deny",
      message: "The response was stopped.",
    });
  const sessionMessages = new SessionMessages({ ...deps, folders: toolServices.folders });
  const { tools: computerTools, ...control } = personComputer({ ...deps, approve });
  const { main, child } = ownTools({ ...deps, approve, sessionMessages });
  // The computer tools join the main list only; sub-agents get `child` as it is.
  const toolSets = new ToolSets({
    ...deps,
    ownTools: { main: [...main, ...computerTools], child },
    folderTools: new FolderTools(deps),
  });
  // `toolsFor` can be handed over without its object because it is an arrow function in a field.
  // An ordinary method would lose `this` here.
  return { ...control, list: toolSets.toolsFor, authorize };
}
