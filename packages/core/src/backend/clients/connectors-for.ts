import type { McpServerStatus } from "@velmora/protocol/mcp";
import type { Services } from "../services.ts";
import { type Connection, isAdmin } from "./connection.ts";

/** The connectors that a client may use: the system's, then the person's own. */
export function connectorsFor(
  connection: Connection,
  { connectors, personalConnectors }: Pick<Services, "connectors" | "personalConnectors">,
): McpServerStatus[] {
  const { auth } = connection;
  const own = auth ? personalConnectors.current(auth.user.id) : [];
  return [...shownStatuses(connection, connectors.current()), ...own];
}

/** Of the system's connectors, only admins see errors and protocols: they manage them. */
export function shownStatuses(
  connection: Connection,
  statuses: readonly McpServerStatus[],
): readonly McpServerStatus[] {
  return isAdmin(connection) ? statuses : statuses.map(publicStatus);
}

function publicStatus({ name, type, state, tools }: McpServerStatus): McpServerStatus {
  const offered = tools.filter(({ enabled }) => enabled);
  return {
    name,
    type,
    state,
    tools: offered.map((tool) => ({ name: tool.name, readOnly: tool.readOnly, enabled: true })),
  };
}
