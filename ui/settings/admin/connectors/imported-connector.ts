import type { McpImportEntry } from "@velmora/protocol/mcp";
import type { ConnectorEntry } from "./connector-form.ts";
import type { ConnectorSecrets } from "./connector-secrets.ts";
import type { PersonalInput } from "./personal-connector-actions.ts";

/** For everybody: the credentials that were written into it move to the secret store. */
export function extractConnectorSecrets(
  { config, secrets: places }: McpImportEntry,
  secrets: ConnectorSecrets,
): ConnectorEntry {
  const entry = { ...config, env: { ...config.env }, headers: { ...config.headers } };
  for (const [place, name = ""] of places) {
    if (place === "url" && entry.url) entry.url = secrets.store("URL", entry.url);
    if (place !== "env" && place !== "headers") continue;
    const value = entry[place][name];
    if (value) entry[place][name] = secrets.store(name, value);
  }
  return entry;
}

/** For the person alone: the server keeps all values encrypted. */
export function connectorImportEntry({ name, config }: McpImportEntry): PersonalInput {
  const { type, command, args, env, url, headers, auth } = config;
  return type === "stdio"
    ? { name, type, command, args, env }
    : { name, type, url, headers, ...(auth && { auth }) };
}
