/** What LocalAI does otherwise than the API for pictures that it copies. */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { arr, rec, str, strings } from "../../loose-values.ts";
import { requestJson } from "../../providers/http/provider-request.ts";
import { toBase64 } from "../../providers/images/data-url.ts";
import { HOSTED_DEFAULTS, SQUARE } from "../catalog/capability-table.ts";
import { checkpointFamily } from "../catalog/checkpoint-family.ts";
import type { ImageAdapterDeps, ImageInstance, ImageRequest } from "../media-adapter.ts";
import { editSize } from "../requests/edit-size.ts";
import type { ImageFields } from "./openai-image-fields.ts";

/**
 * For a model about which nothing more is known. The order matters, since the fields after the
 * spread override the hosted defaults.
 */
export const LOCAL_CAPABILITIES: ImageCapabilities = {
  ...HOSTED_DEFAULTS,
  family: "local",
  sizes: SQUARE,
  seed: true,
};

const isLocalAi = ({ preset }: ImageInstance) => preset === "localai";

/** For other services the fields as they are. */
export function localFields(
  instance: ImageInstance,
  request: ImageRequest,
  fields: ImageFields,
): ImageFields {
  // The preset alone decides, not the address or the model's name.
  if (!isLocalAi(instance)) return fields;
  const { prompt, negativePrompt, tuning, references } = request;
  const [first] = references;
  // The size for a changed picture, which can differ from the one requested: a 320x640 picture
  // with 512x512 asked for gives 320x640.
  const { width, height } = editSize(request);
  // It reads what follows a bar as the negative prompt.
  const described = prompt.replaceAll("|", ",");
  // The spread comes first so that the new prompt, and with a picture the new size, replace those
  // already in the fields. Without a reference the size stays as it was. Unset or zero steps add
  // no `step`.
  return {
    ...fields,
    prompt: negativePrompt ? `${described}|${negativePrompt}` : described,
    ...(tuning.steps && { step: tuning.steps }),
    ...(first && {
      file: toBase64(first.bytes),
      ...(width && height && { size: `${width}x${height}` }),
    }),
  };
}

/** Where a picture is changed: it has no route of its own for that, and doesn't stream it. */
export function localEdit(
  instance: ImageInstance,
  { references }: ImageRequest,
  body: ImageFields,
): { readonly url: string; readonly body: ImageFields } | undefined {
  // Undefined tells the caller to go its usual way: either this isn't LocalAI or there is no
  // picture to change.
  if (!isLocalAi(instance) || references.length === 0) return undefined;
  return { url: `${instance.baseUrl}/v1/images/generations`, body };
}

export interface LocalModel {
  readonly id: string;
  readonly capabilities: ImageCapabilities;
}

/** Undefined where the server can't tell what its models are for. */
export async function localModels(
  instance: ImageInstance,
  deps: Pick<ImageAdapterDeps, "fetch">,
  headers: Readonly<Record<string, string>>,
  signal?: AbortSignal,
): Promise<LocalModel[] | undefined> {
  if (!isLocalAi(instance)) return undefined;
  const url = `${instance.baseUrl}/v1/models/capabilities`;
  const options = { headers, ...(signal && { signal }) };
  // A failed request, such as a 404 for this route, isn't passed on as an error but becomes
  // undefined.
  const answer = await requestJson(deps, instance, url, options).catch(() => undefined);
  if (answer === undefined) return undefined;
  // An answer without usable entries gives an empty list, which differs from undefined: the server
  // did tell, and none of its models makes pictures.
  return arr(rec(answer).data).flatMap((entry) => {
    const { id, capabilities } = rec(entry);
    const name = str(id);
    // Entries without a name are skipped, and so are models for chat or embeddings alone.
    if (!name || !strings(capabilities).includes("image")) return [];
    return { id: name, capabilities: capabilitiesOf(name) };
  });
}

/**
 * Guesses from the name what the model can do, as the server's answer says no more than "image".
 * Of the family's defaults only the steps are taken over, such as 30 for "dreamshaper-xl". One
 * reference is the limit because `localFields` sends only the first.
 */
function capabilitiesOf(modelId: string): ImageCapabilities {
  const { family, promptStyle, sizes, defaults } = checkpointFamily(modelId);
  return {
    ...LOCAL_CAPABILITIES,
    family,
    promptStyle,
    sizes,
    negativePrompt: true,
    edit: true,
    maxCount: 4,
    maxReferences: 1,
    tunable: true,
    defaults: { steps: defaults.steps },
  };
}
