import { interpolate, type Resolvers } from "../../secrets/interpolate.ts";
import { withoutTrailingSlashes } from "../http/api-url.ts";

/** Of text or of media. */
interface Provider {
  readonly baseUrl: string;
  readonly apiKey?: string | undefined;
  readonly headers: Readonly<Record<string, string>>;
}

/** What it takes to call a provider, with its references to secrets and the environment filled in. */
export interface ProviderAccess {
  readonly baseUrl: string;
  readonly apiKey?: string;
  readonly headers: Readonly<Record<string, string>>;
}

/** @param key used as it is, in place of the configured reference */
export async function providerAccess(
  provider: Provider,
  key: string | undefined,
  resolvers: Resolvers,
): Promise<ProviderAccess> {
  const fill = async (text: string) => (await interpolate(text, resolvers)).value;
  const apiKey = key ?? (provider.apiKey && (await fill(provider.apiKey)));
  const headers = Object.entries(provider.headers).map(async ([header, value]) => [
    header,
    await fill(value),
  ]);
  return {
    baseUrl: withoutTrailingSlashes(provider.baseUrl),
    ...(apiKey && { apiKey }),
    headers: Object.fromEntries(await Promise.all(headers)),
  };
}
