import type { ProviderConfig } from "@velmora/protocol/settings";
import { interpolate, type Resolvers } from "../../secrets/interpolate.ts";
import { withoutTrailingSlashes } from "../http/api-url.ts";
import type { ProviderInstance } from "../model-adapter.ts";

/**
 * A provider as its adapter gets it, with its references to secrets and the environment filled in.
 * @param key used as it is, in place of the configured reference
 */
export async function providerInstance(
  config: ProviderConfig,
  key: string | undefined,
  resolvers: Resolvers,
): Promise<ProviderInstance> {
  const fill = async (text: string) => (await interpolate(text, resolvers)).value;
  const { id, type, name, vramGiB, parallelRequests, modelsAtOnce } = config;
  const apiKey = key ?? (config.apiKey && (await fill(config.apiKey)));
  const headers = Object.entries(config.headers).map(async ([header, value]) => [
    header,
    await fill(value),
  ]);
  return {
    id,
    type,
    name,
    baseUrl: withoutTrailingSlashes(config.baseUrl),
    ...(apiKey && { apiKey }),
    headers: Object.fromEntries(await Promise.all(headers)),
    ...(vramGiB !== undefined && { vramGiB }),
    ...(parallelRequests !== undefined && { parallelRequests }),
    ...(modelsAtOnce !== undefined && { modelsAtOnce }),
  };
}
