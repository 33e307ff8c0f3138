import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { AgentTool } from "../../tools/agent-tool.ts";
import { requireSession } from "../chat/require-session.ts";

/**
 * A turn keeps the tools that it began with, but its session may move to another folder meanwhile.
 * Calls are judged by the folder in which the session is, so that is where they have to run.
 */
export const followFolder = (
  tools: readonly AgentTool[],
  { workspaceId }: SessionRow,
  repo: Pick<SessionRepo, "getRow">,
  toolsIn: (moved: SessionRow) => Promise<readonly AgentTool[]>,
): AgentTool[] =>
  tools.map((tool) => ({
    ...tool,
    run: async (input, context) => {
      const now = await requireSession(repo, context.sessionId);
      if (now.workspaceId === workspaceId) return tool.run(input, context);
      const there = (await toolsIn(now)).find(({ name }) => name === tool.name);
      if (!there) throw new Error("the session’s new folder doesn’t have it.");
      return there.run(input, context);
    },
  }));
