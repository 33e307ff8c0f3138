import type { McpServerStatus } from "@velmora/protocol/mcp";
import type { Services } from "../services.ts";
import { type Connection, isAdmin } from "./connection.ts";

/** The connectors that a client may use: the system's, then the person's own. */
export function connectorsFor(
  connection: Connection,
  { connectors, personalConnectors }: Pick<Services, "connectors" | "personalConnectors">,
): McpServerStatus[] {
  const { auth } = connection;
  const shared = connectors.current();
  return [
    ...(isAdmin(connection) ? shared : shared.map(publicStatus)),
    ...(auth ? personalConnectors.current(auth.user.id) : []),
  ];
}

/** Without errors and protocols, which are for those who manage the connector. */
function publicStatus({ name, type, state, tools }: McpServerStatus): McpServerStatus {
  const offered = tools.filter(({ enabled }) => enabled);
  return {
    name,
    type,
    state,
    tools: offered.map((tool) => ({ name: tool.name, readOnly: tool.readOnly, enabled: true })),
  };
}
