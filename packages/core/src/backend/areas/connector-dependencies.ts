import type { PersonalConnector } from "@velmora/protocol/mcp";
import type { SettingsSchema } from "@velmora/protocol/settings";
import type { Services } from "../services.ts";

/** What people's own connectors take from the rest of the backend. */
export interface PersonalConnectorDeps {
  readonly connectors: (userId: string) => readonly PersonalConnector[];
  readonly saveConnectors: (userId: string, list: readonly PersonalConnector[]) => void;
  /** Those of everybody, whose names are taken. */
  readonly shared: () => SettingsSchema["mcpServers"];
}

export function personalConnectorDependencies({
  prefs,
  broadcasts,
  settings,
}: Services): PersonalConnectorDeps {
  return {
    connectors: (userId) => prefs.get(userId).connectors,
    saveConnectors: (userId, list) =>
      broadcasts.emitToUser(userId, "prefs.changed", prefs.set(userId, ["connectors"], list)),
    shared: () => settings.effective.mcpServers,
  };
}
