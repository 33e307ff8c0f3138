/*
 * Suggests providers from two sources: model servers that answer on this computer, and API keys
 * found in the environment. Both leave out what is already configured, and the results are merged
 * into one list sorted by label.
 */
import { DEFAULT_BASE_URLS, PROVIDER_LABELS } from "@velmora/protocol/models";
import type { DetectedProvider } from "@velmora/protocol/rpc/contract/providers";
import type { ProviderConfig } from "@velmora/protocol/settings";
import type { AdapterDeps } from "../model-adapter.ts";
import { detectLocalServers, serverKey } from "./detect-local-servers.ts";

const KEY_VARIABLES = [
  ["anthropic", "ANTHROPIC_API_KEY"],
  ["openai", "OPENAI_API_KEY"],
] as const;

/** What could be added without typing an address or a key. */
export async function detectProviders(
  configured: readonly ProviderConfig[],
  env: Readonly<Record<string, string | undefined>>,
  fetch: AdapterDeps["fetch"],
  timeout: (ms: number) => AbortSignal,
): Promise<DetectedProvider[]> {
  // A server is known by its type and exact address, so a configured Ollama elsewhere doesn't stop
  // the local one from being found.
  const known = new Set(configured.map(({ type, baseUrl }) => serverKey(type, baseUrl)));
  const servers = await detectLocalServers(fetch, known, timeout);
  const types = new Set(configured.map(({ type }) => type));
  // For keys the type alone decides: one configured provider of that type, at whatever address, is
  // enough to drop the suggestion. An empty variable counts as unset.
  const keys = KEY_VARIABLES.filter(([type, name]) => env[name] && !types.has(type));
  // A suggestion from the environment carries the name of the variable, not the key in it.
  return [
    ...servers.map((server) => ({ ...server, via: "port" as const })),
    ...keys.map(([type, envVar]) => ({
      type,
      baseUrl: DEFAULT_BASE_URLS[type],
      label: PROVIDER_LABELS[type],
      via: "env" as const,
      envVar,
    })),
  ].sort((a, b) => a.label.localeCompare(b.label));
}
