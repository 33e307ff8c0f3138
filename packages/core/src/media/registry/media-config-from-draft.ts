import { ImageProviderConfig, type ImageProviderDraft } from "@velmora/protocol/images";
import { withoutTrailingSlashes } from "../../providers/http/api-url.ts";

/**
 * Parsed, which drops what only drafts have and leaves it just as the settings will read it.
 * @param apiKey a reference to the key, in place of the key itself
 */
export function mediaConfigFromDraft(
  { apiKey: _given, ...draft }: ImageProviderDraft,
  apiKey: string | undefined,
): ImageProviderConfig {
  const baseUrl = withoutTrailingSlashes(draft.baseUrl);
  return ImageProviderConfig.parse({ ...draft, baseUrl, ...(apiKey && { apiKey }) });
}
