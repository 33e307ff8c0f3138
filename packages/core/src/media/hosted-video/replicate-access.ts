import { rec } from "../../loose-values.ts";
import { bearer, jsonHeaders, requestJson } from "../../providers/http/provider-request.ts";
import type { ImageAdapterDeps, ImageInstance } from "../media-adapter.ts";

export const replicateHeaders = (instance: ImageInstance) =>
  jsonHeaders(instance, bearer(instance));

/** An empty record when it can't be read: a provider still has the models that were typed in. */
export async function readReplicate(
  instance: ImageInstance,
  deps: Pick<ImageAdapterDeps, "fetch">,
  path: string,
  signal?: AbortSignal,
): Promise<Readonly<Record<string, unknown>>> {
  const options = { headers: replicateHeaders(instance), signal };
  return rec(
    await requestJson(deps, instance, `${instance.baseUrl}/v1/${path}`, options).catch(() => ({})),
  );
}
