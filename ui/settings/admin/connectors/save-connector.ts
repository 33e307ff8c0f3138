/*
 * Stores a connector in the global settings together with the secrets it refers to, and makes the
 * views that show them load again.
 */
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import type { ConnectorEntry } from "./connector-form.ts";
import { ConnectorSecrets } from "./connector-secrets.ts";

/** Saves a connector for everybody, its secrets first. */
export async function saveConnector(
  name: string,
  build: (secrets: ConnectorSecrets) => ConnectorEntry,
): Promise<void> {
  const secrets = new ConnectorSecrets(name, await secretsUsedElsewhere(name));
  // Has to run before the loop, as building the entry is what adds the secrets to `inputs`.
  const value = build(secrets);
  // One after another, and before the entry: if a secret fails, no entry is written that points to
  // it.
  for (const secret of secrets.inputs) await rpcClient.call("secrets.set", secret);
  await rpcClient.call("settings.set", { layer: "global", path: ["mcpServers", name], value });
}

async function secretsUsedElsewhere(server: string): Promise<string[]> {
  // The closing dot keeps similar names apart: `mcpServers.git.` doesn't match
  // `mcpServers.git-2.env`.
  const own = `mcpServers.${server}.`;
  const secrets = await rpcClient.call("secrets.list", {});
  return secrets
    .filter(({ usedBy }) => usedBy.some((path) => !path.startsWith(own)))
    .map(({ id }) => id);
}

export function refreshConnectorQueries(): void {
  for (const queryKey of [queryKeys.settings, queryKeys.secrets, queryKeys.mcp])
    void queryClient.invalidateQueries({ queryKey });
}
