/*
 * Hands a session to `toolServices.mcpTools` and returns its promise unchanged, so a failure there
 * reaches the caller. `toolsFor` is an arrow field and can be passed on detached.
 */
import type { SessionRow } from "../../sessions/session-row.ts";
import type { AgentTool } from "../../tools/agent-tool.ts";
import type { ToolServices } from "../tool-services.ts";

export interface ToolSetsDeps {
  readonly toolServices: ToolServices;
}

/** Decides which tools a session's model is offered. */
export class ToolSets {
  readonly #deps: ToolSetsDeps;

  constructor(deps: ToolSetsDeps) {
    this.#deps = deps;
  }

  readonly toolsFor = (session: SessionRow): Promise<AgentTool[]> =>
    this.#deps.toolServices.mcpTools(session);
}
