import type { ImageProviderConfig } from "@velmora/protocol/images";
import { withoutTrailingSlashes } from "../../providers/http/api-url.ts";
import { interpolate, type Resolvers } from "../../secrets/interpolate.ts";
import type { ImageInstance } from "../media-adapter.ts";

/**
 * A provider as its dialect gets it, with its references to secrets and the environment filled in.
 * @param key used as it is, in place of the configured reference
 */
export async function mediaInstance(
  config: ImageProviderConfig,
  key: string | undefined,
  resolvers: Resolvers,
): Promise<ImageInstance> {
  const fill = async (text: string) => (await interpolate(text, resolvers)).value;
  const { id, type, name, preset, baseUrl, models = [], workflows = [] } = config;
  const apiKey = key ?? (config.apiKey && (await fill(config.apiKey)));
  const headers = Object.entries(config.headers).map(async ([header, value]) => [
    header,
    await fill(value),
  ]);
  return {
    id,
    type,
    ...(preset && { preset }),
    name,
    baseUrl: withoutTrailingSlashes(baseUrl),
    ...(apiKey && { apiKey }),
    headers: Object.fromEntries(await Promise.all(headers)),
    models,
    workflows,
  };
}
