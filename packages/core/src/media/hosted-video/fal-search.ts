/*
 * Asks fal's model search for models and reduces its loose answer to records with a sure id. The
 * request headers made here also serve the queue.
 */
import { arr, rec, str } from "../../loose-values.ts";
import { jsonHeaders, requestJson } from "../../providers/http/provider-request.ts";
import type { ImageAdapterDeps, ImageInstance } from "../media-adapter.ts";

/** On another host than the queue. */
export const FAL_SEARCH_URL = "https://api.fal.ai/v1/models";

export const falHeaders = (instance: ImageInstance) =>
  jsonHeaders(instance, instance.apiKey ? { authorization: `Key ${instance.apiKey}` } : {});

export interface FoundFalModel {
  readonly id: string;
  readonly displayName: string | undefined;
  readonly category: string | undefined;
  /** As the service sent it. */
  readonly record: Readonly<Record<string, unknown>>;
}

/** Nothing when the search fails: a provider still has the models that were typed in. */
export async function searchFal(
  instance: ImageInstance,
  deps: Pick<ImageAdapterDeps, "fetch">,
  query: readonly (readonly [name: string, value: string])[],
  signal?: AbortSignal,
): Promise<FoundFalModel[]> {
  // Pairs rather than an object, as a name may come more than once: a lookup of two models sends
  // `endpoint_id` twice. The spread makes a mutable copy of each readonly pair.
  const url = `${FAL_SEARCH_URL}?${new URLSearchParams(query.map(([...pair]) => pair))}`;
  const options = { headers: falHeaders(instance), signal };
  // An aborted search ends here as well, as an empty list and not as an error.
  const answer = await requestJson(deps, instance, url, options).catch(() => undefined);
  return arr(rec(answer).models).flatMap((entry) => {
    const record = rec(entry);
    const metadata = rec(record.metadata);
    const id = str(record.endpoint_id);
    // The id is what schemas are stored under and jobs are sent to, so an entry without one is of
    // no use.
    if (!id) return [];
    const displayName = str(metadata.display_name) || undefined;
    return { id, displayName, category: str(metadata.category) ?? str(record.category), record };
  });
}
