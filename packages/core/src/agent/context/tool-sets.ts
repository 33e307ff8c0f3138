import type { SessionRow } from "../../sessions/session-row.ts";
import type { AgentTool } from "../../tools/agent-tool.ts";
import { isMergedChat } from "../chat/session-kinds.ts";
import type { FoldersPort, ToolsPort } from "../ports.ts";

export interface ToolSetsDeps {
  readonly tools: Pick<ToolsPort, "list">;
  readonly folders: Pick<FoldersPort, "open">;
}

/** Decides which tools a session's model is offered. */
export class ToolSets {
  readonly #deps: ToolSetsDeps;

  constructor(deps: ToolSetsDeps) {
    this.#deps = deps;
  }

  readonly toolsFor = (session: SessionRow): Promise<AgentTool[]> => this.#deps.tools.list(session);

  /** Whether a chat works in the folder that was made for it, or in none yet. */
  readonly inSandbox = async (session: SessionRow): Promise<boolean> => {
    if (!session.workspaceId) return true;
    const folder = await this.#deps.folders.open(session).catch(() => null);
    return folder?.sandbox !== undefined;
  };
}

/** Whether the session works on tasks: Cowork, and every chat that can become it. */
export const worksAsTask = (session: Pick<SessionRow, "mode" | "temporary">): boolean =>
  session.mode === "work" || isMergedChat(session);
