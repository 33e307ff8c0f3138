import { imagePreset } from "@velmora/protocol/image-presets";
import type { ImageCapabilities } from "@velmora/protocol/images";
import { arr, rec, str } from "../../loose-values.ts";
import { requestJson } from "../../providers/http/provider-request.ts";
import { type CapabilityTable, HOSTED_DEFAULTS, lookUp } from "../catalog/capability-table.ts";
import { GPT_IMAGE_1, OPENAI_MODELS } from "../catalog/openai-models.ts";
import { RECRAFT_MODEL_IDS, RECRAFT_MODELS } from "../catalog/recraft-models.ts";
import { TOGETHER_MODELS } from "../catalog/together-models.ts";
import { XAI_MODEL_IDS, XAI_MODELS } from "../catalog/xai-models.ts";
import type { ImageAdapterDeps, ImageInstance, ListedMediaModel } from "../media-adapter.ts";
import { listedModel } from "../requests/service-answers.ts";
import { LOCAL_CAPABILITIES, localModels } from "./localai.ts";

/** Services with an API for models list all kinds of them, mostly without saying which is which. */
const NOT_IMAGES = /embed|whisper|tts|transcri|moderation|rerank|audio|realtime|video|vision/i;
const LOOKS_LIKE_IMAGES = /image|flux|stable-?diffusion|sdxl|imagine|recraft/i;

const TABLES: Readonly<Record<string, CapabilityTable>> = {
  xai: XAI_MODELS,
  together: TOGETHER_MODELS,
  recraft: RECRAFT_MODELS,
};

const KNOWN_IDS: Readonly<Record<string, readonly string[]>> = {
  xai: XAI_MODEL_IDS,
  recraft: RECRAFT_MODEL_IDS,
};

/** Services that can't be asked what they offer, nor whether they are well. */
export const answersListing = ({ preset }: ImageInstance) =>
  preset !== "azure" && preset !== "recraft";

const isLocalPreset = ({ preset }: ImageInstance) => imagePreset(preset)?.group === "local";

export async function openAiImageModels(
  instance: ImageInstance,
  deps: Pick<ImageAdapterDeps, "fetch">,
  headers: Readonly<Record<string, string>>,
  signal?: AbortSignal,
): Promise<ListedMediaModel[]> {
  const known = typedModels(instance);
  if (!answersListing(instance)) return known;
  const local = await localModels(instance, deps, headers, signal);
  if (local) {
    const reported = new Set(local.map(({ id }) => id));
    return [
      ...known.filter(({ modelId }) => !reported.has(modelId)),
      ...local.map(({ id, capabilities }) => listedModel(instance, id, capabilities, "detected")),
    ];
  }
  const ids = new Set(known.map(({ modelId }) => modelId));
  const listed = await listing(instance, deps, headers, signal);
  return [...known, ...listed.filter(({ modelId }) => !ids.has(modelId))];
}

/** Those that somebody typed in, and those that the service has whether it says so or not. */
function typedModels(instance: ImageInstance): ListedMediaModel[] {
  const { models, preset = "" } = instance;
  return [...new Set([...models, ...(KNOWN_IDS[preset] ?? [])])].map((id) => {
    const source = models.includes(id) ? "default" : "catalog";
    return listedModel(instance, id, capabilitiesOf(instance, id), source);
  });
}

async function listing(
  instance: ImageInstance,
  deps: Pick<ImageAdapterDeps, "fetch">,
  headers: Readonly<Record<string, string>>,
  signal: AbortSignal | undefined,
): Promise<ListedMediaModel[]> {
  const url = `${instance.baseUrl}/v1/models`;
  // Whether the service answers at all is for the health check to say.
  const answer = await requestJson(deps, instance, url, { headers, signal }).catch(() => []);
  const entries = Array.isArray(answer) ? answer : arr(rec(answer).data);
  return entries.flatMap((entry) => {
    const { id, type, display_name } = rec(entry);
    if (typeof id !== "string" || !makesImages(instance, id, str(type))) return [];
    const displayName = str(display_name);
    const named = displayName ? { displayName } : {};
    return listedModel(instance, id, capabilitiesOf(instance, id), "detected", named);
  });
}

function makesImages(instance: ImageInstance, id: string, type: string | undefined): boolean {
  if (NOT_IMAGES.test(id)) return false;
  if (type !== undefined) return type === "image";
  const listsOnlyImages = isLocalPreset(instance) && instance.preset !== "localai";
  return listsOnlyImages || LOOKS_LIKE_IMAGES.test(id);
}

function capabilitiesOf(instance: ImageInstance, modelId: string): ImageCapabilities {
  const table = TABLES[instance.preset ?? ""] ?? OPENAI_MODELS;
  if (instance.preset !== "azure") {
    return lookUp(table, modelId, isLocalPreset(instance) ? LOCAL_CAPABILITIES : HOSTED_DEFAULTS);
  }
  // A deployment may have any name; what it runs can only be one of these.
  const known = lookUp(table, modelId, { ...HOSTED_DEFAULTS, ...GPT_IMAGE_1 });
  return { ...known, previews: false };
}
