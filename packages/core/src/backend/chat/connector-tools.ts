import type { ConnectorOptions } from "../../agent/tool-services.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { AgentTool } from "../../tools/agent-tool.ts";
import type { Services } from "../services.ts";

/** The tools of the connectors that a turn may use: the shared ones, then a person's own. */
export async function connectorTools(
  services: Services,
  session: SessionRow,
  { owner = session.userId, peer = false }: ConnectorOptions = {},
): Promise<AgentTool[]> {
  const { platform, connectors, personalConnectors } = services;
  const onServer = platform.surface === "web";
  if (onServer && peer) return [];
  const off = await switchedOff(services, session);
  const [shared, own] = await Promise.all([
    connectors.tools(off),
    onServer && owner !== null ? personalConnectors.tools(owner, off) : [],
  ]);
  return [...shared, ...own];
}

/** Sub-agents and side chats keep to what the person switched off in the main conversation. */
async function switchedOff(
  { sessions }: Services,
  session: SessionRow,
): Promise<readonly string[]> {
  const { parentSessionId } = session;
  const parent = parentSessionId === null ? undefined : await sessions.getRow(parentSessionId);
  return (parent ?? session).overrides.connectorsOff ?? [];
}
