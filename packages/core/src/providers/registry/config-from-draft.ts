/*
 * Builds the provider config from what was typed into a draft, with the key replaced by a
 * reference to it.
 */
import type { ProviderDraft } from "@velmora/protocol/rpc/contract/providers";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { withoutTrailingSlashes } from "../http/api-url.ts";

/** @param apiKey a reference to the key, in place of the key itself */
export function configFromDraft(draft: ProviderDraft, apiKey: string | undefined): ProviderConfig {
  const { id, type, name, baseUrl, headers, enabled } = draft;
  const { vramGiB, parallelRequests, modelsAtOnce } = draft;
  // An empty reference and a limit of zero are left out altogether, just like absent ones, so the
  // config has no such property.
  return {
    id,
    type,
    name,
    baseUrl: withoutTrailingSlashes(baseUrl),
    headers,
    enabled,
    ...(apiKey && { apiKey }),
    ...(vramGiB && { vramGiB }),
    ...(parallelRequests && { parallelRequests }),
    ...(modelsAtOnce && { modelsAtOnce }),
  };
}
