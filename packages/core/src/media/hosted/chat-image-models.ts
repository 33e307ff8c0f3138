/*
 * Builds the list of picture models for a service that reaches some of them by a route for
 * pictures and others only by chat. Both lists are fetched at once and merged by id, with the
 * pictures route taking precedence. The family set for chat models matters beyond this list, since
 * it later decides which route a job takes. Ids that somebody typed in and that neither list knows
 * come first, with default capabilities.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { arr, num, rec, str, strings } from "../../loose-values.ts";
import { apiUrl } from "../../providers/http/api-url.ts";
import { requestJson } from "../../providers/http/provider-request.ts";
import { ASPECT_DEFAULTS, aspect, HOSTED_DEFAULTS } from "../catalog/capability-table.ts";
import type { ImageAdapterDeps, ImageInstance, ListedMediaModel } from "../media-adapter.ts";
import { listedModel } from "../requests/service-answers.ts";

/** The family of models that only the route for chats reaches. */
export const CHAT_ONLY = "chat-completions";

/** They draw with lines, in files that nothing here shows. */
const NOT_SHOWN = /vector/i;
/**
 * Of a chat model's record only the kinds of input are read, not a number, so this limit holds for
 * each one that accepts pictures.
 */
const CHAT_REFERENCES = 4;

export async function chatImageModels(
  instance: ImageInstance,
  deps: Pick<ImageAdapterDeps, "fetch">,
  headers: Readonly<Record<string, string>>,
  signal?: AbortSignal,
): Promise<ListedMediaModel[]> {
  const options = { headers, ...(signal && { signal }) };
  const list = async (path: string) => {
    const url = apiUrl(instance.baseUrl, path);
    return arr(rec(await requestJson(deps, instance, url, options)).data).map(rec);
  };
  // Only the chat list may fail quietly, leaving its models out. If the pictures list fails, the
  // whole call fails with it.
  const [onImagesRoute, onChatRoute] = await Promise.all([
    list("/v1/images/models"),
    list("/v1/models?output_modalities=image").catch(() => []),
  ]);
  const models = new Map<string, ListedMediaModel>();
  const add = (model: ModelRecord, capabilities: ImageCapabilities) => {
    const id = str(model.id);
    // A model on both lists has the better route.
    if (!id || NOT_SHOWN.test(id) || models.has(id)) return;
    const displayName = str(model.name);
    const named = displayName ? { displayName } : {};
    models.set(id, listedModel(instance, id, capabilities, "detected", named));
  };
  // This order is what gives the pictures route its precedence, because add ignores an id that is
  // already there.
  for (const model of onImagesRoute) add(model, capabilitiesOf(model));
  for (const model of onChatRoute) add(model, chatOnlyCapabilities(model));
  // A typed id that was also detected is left to its detected entry, so it appears once and with
  // its real capabilities.
  const typed = [...new Set(instance.models)].filter((id) => !models.has(id));
  return [
    ...typed.map((id) => listedModel(instance, id, ASPECT_DEFAULTS, "default")),
    ...models.values(),
  ];
}

type ModelRecord = Readonly<Record<string, unknown>>;

function capabilitiesOf(model: ModelRecord): ImageCapabilities {
  const parameters = rec(model.supported_parameters);
  const valuesOf = (name: string) => strings(rec(parameters[name]).values);
  const mostOf = (name: string) => num(rec(parameters[name]).max);
  // A model that lists only "auto" ends up without ratios and keeps the sizes of HOSTED_DEFAULTS.
  const ratios = valuesOf("aspect_ratio").filter((ratio) => ratio !== "auto");
  // Of "1K", "2K" and "4K" the first two are offered, however the last is spelled.
  const classes = valuesOf("resolution").filter((name) => name.toLowerCase() !== "4k");
  // A model that doesn't mention references gets 0, which turns editing off as well.
  const maxReferences = mostOf("input_references") ?? 0;
  return {
    ...HOSTED_DEFAULTS,
    ...(ratios.length > 0 && { sizes: aspect(ratios, classes) }),
    maxCount: Math.max(1, mostOf("n") ?? 1),
    edit: maxReferences > 0,
    maxReferences,
    transparent: valuesOf("background").includes("transparent"),
    seed: "seed" in parameters,
    previews: model.supports_streaming === true,
  };
}

function chatOnlyCapabilities({ architecture }: ModelRecord): ImageCapabilities {
  const edit = strings(rec(architecture).input_modalities).includes("image");
  return {
    ...ASPECT_DEFAULTS,
    family: CHAT_ONLY,
    edit,
    maxReferences: edit ? CHAT_REFERENCES : 0,
  };
}
