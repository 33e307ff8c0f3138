import type { ToolSets } from "../context/tool-sets.ts";
import type { ToolsPort } from "../ports.ts";

export interface SessionToolsDeps {
  readonly toolsFor: ToolSets["toolsFor"];
  readonly authorize: ToolsPort["authorize"];
}

/** What a session's model can do, made of the backend's services and of the conversations' own parts. */
export function sessionTools({ toolsFor, authorize }: SessionToolsDeps): ToolsPort {
  return {
    list: toolsFor,
    authorize,
    release: async () => {},
    browserChanged: async () => {},
    closeSession: async () => {},
  };
}
