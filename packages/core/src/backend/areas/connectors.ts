/*
 * Builds the managers of the shared and of the personal connectors and reports changes in their
 * status. Both kinds of change end in the same "mcp.changed" event, with a list put together for
 * each connection; they differ in who gets it.
 */
import { McpManager } from "../../connectors/mcp-manager.ts";
import { PersonalConnectors } from "../../connectors/personal/personal-connectors.ts";
import type { Area } from "../area.ts";
import { type Connection, isAnyone, isOf } from "../clients/connection.ts";
import { connectorsFor } from "../clients/connectors-for.ts";
import { connectorHandlers } from "../handlers/connectors.ts";
import { developerHandlers } from "../handlers/developer.ts";
import { mcpHandlers } from "../handlers/mcp.ts";
import type { Services } from "../services.ts";
import { connectorDependencies, personalConnectorDependencies } from "./connector-dependencies.ts";

export interface ConnectorServices {
  /** The tool servers that the settings name, for everybody. */
  readonly connectors: McpManager;
  /** Those that people on a server added for themselves. */
  readonly personalConnectors: PersonalConnectors;
}

export const connectors: Area = {
  wire,
  handlers: [mcpHandlers, connectorHandlers, developerHandlers],
  // The personal dependencies take `broadcasts` and `prefs` at once, so the clients and accounts
  // areas have to come first.
  build: (services): ConnectorServices => ({
    connectors: new McpManager(connectorDependencies(services)),
    personalConnectors: new PersonalConnectors(personalConnectorDependencies(services)),
  }),
};

function wire(services: Services): void {
  const { connectors, personalConnectors, broadcasts } = services;
  // Does the work for both listeners: `pick` chooses the connections, and each one gets its own
  // list.
  const send = (pick: (connection: Connection) => boolean) =>
    broadcasts.emitToEach("mcp.changed", pick, (connection) => connectorsFor(connection, services));
  // A shared connector concerns everybody, while a personal one below concerns just the
  // connections of its user.
  connectors.onStatus(() => send(isAnyone));
  personalConnectors.onStatus((userId) => send(isOf(userId)));
}
