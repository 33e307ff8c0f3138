import type { SettingsSchema } from "./settings.ts";

type SearchProvider = SettingsSchema["capabilities"]["webSearch"]["provider"];

/** The secret that holds the key of a search service. */
export const searchKeySecret = (provider: SearchProvider) => `web-search-${provider}`;

/**
 * The setting's key, if it may go to this service. A reference names the service that the key was
 * entered for: choosing another one must never send it there. Other keys go to whatever is chosen.
 */
export function searchKeyFor(
  provider: SearchProvider,
  apiKey: string | undefined,
): string | undefined {
  const owner = /^\$\{secret:web-search-([^}]+)\}$/.exec(apiKey ?? "")?.[1];
  return owner === undefined || owner === provider ? apiKey : undefined;
}
