/*
 * Tells which models an instance offers and which kind of request it takes. With the video preset
 * the list is made on the spot, from a built-in id and the ids set on the instance. Vertex AI gets
 * just the set ids. For other instances the service's own list is read page by page, filtered down
 * to picture models and put after the set ids.
 */
import { SERVICES } from "@velmora/protocol/build";
import { arr, rec, str, strings } from "../../loose-values.ts";
import { requestJson } from "../../providers/http/provider-request.ts";
import { lookUp } from "../catalog/capability-table.ts";
import { GEMINI_MODELS } from "../catalog/gemini-models.ts";
import type { ImageAdapterDeps, ImageInstance, ListedMediaModel } from "../media-adapter.ts";
import { listedModel } from "../requests/service-answers.ts";
import { geminiHeaders, geminiRoot } from "./gemini-access.ts";
import { hostedVideo } from "./hosted-video.ts";

/**
 * Ends the reading even if the service keeps sending page tokens: 5 pages of 1000 make at most
 * 5000 models asked for.
 */
const MAX_PAGES = 5;
/**
 * Tested on id and display name together, so "gemini-x" passes when it is shown as "X Image".
 */
const IMAGE_MODEL = /image|nano.?banana/i;
/** Models that take another kind of request, or make no pictures. */
const NOT_GENERATOR = /^imagen|embedding/i;

const OMNI_MODELS = ["gemini-omni-1.1-flash"];
const omniCapabilities = hostedVideo({
  family: "gemini-omni",
  ratios: ["16:9", "9:16"],
  resolutions: ["360p", "720p", "1080p", "4k"],
  durations: { kind: "list", seconds: [8] },
  defaultSeconds: 8,
  fixedLength: true,
  firstFrame: true,
  audio: "always",
});

export const makesVideo = ({ preset }: ImageInstance) => preset === "gemini-video";

/** Google Cloud's own form of the API, which doesn't list its models. */
export function isVertex({ baseUrl }: ImageInstance): boolean {
  // Matching the end lets hosts with a region in front count too. A base URL that isn't a full
  // address makes this throw.
  return new URL(baseUrl).hostname.endsWith(new URL(SERVICES.vertexAi.api).hostname);
}

export async function geminiModels(
  instance: ImageInstance,
  deps: Pick<ImageAdapterDeps, "fetch">,
  signal?: AbortSignal,
): Promise<ListedMediaModel[]> {
  const ids = [...new Set(instance.models)];
  if (makesVideo(instance)) {
    // The set drops an id that is both built in and typed; such an id keeps its early place but is
    // marked "default".
    return [...new Set([...OMNI_MODELS, ...ids])].map((id) =>
      listedModel(instance, id, omniCapabilities, ids.includes(id) ? "default" : "catalog"),
    );
  }
  const typed = ids.map((id) => listedModel(instance, id, capabilitiesOf(id), "default"));
  if (isVertex(instance)) return typed;
  const discovered = await discover(instance, deps, signal);
  // Typed ids win over discovered ones, so no model is listed twice and theirs stays "default".
  return [...typed, ...discovered.filter(({ modelId }) => !ids.includes(modelId))];
}

const capabilitiesOf = (modelId: string) => lookUp(GEMINI_MODELS, modelId);

async function discover(
  instance: ImageInstance,
  deps: Pick<ImageAdapterDeps, "fetch">,
  signal: AbortSignal | undefined,
): Promise<ListedMediaModel[]> {
  const options = { headers: geminiHeaders(instance), ...(signal && { signal }) };
  const models: ListedMediaModel[] = [];
  let next = "";
  for (let page = 0; page < MAX_PAGES; page += 1) {
    const url = `${geminiRoot(instance)}/v1beta/models?pageSize=1000${next}`;
    const answer = rec(await requestJson(deps, instance, url, options));
    models.push(...arr(answer.models).flatMap((model) => discovered(instance, rec(model)) ?? []));
    const token = str(answer.nextPageToken);
    if (!token) break;
    // Joined to the next page's query, so the token has to be encoded.
    next = `&pageToken=${encodeURIComponent(token)}`;
  }
  return models;
}

function discovered(
  instance: ImageInstance,
  model: Readonly<Record<string, unknown>>,
): ListedMediaModel | undefined {
  // The service lists "models/gemini-x", while requests are built from the bare "gemini-x".
  const id = str(model.name)?.replace(/^models\//, "");
  if (!id || NOT_GENERATOR.test(id)) return undefined;
  const displayName = str(model.displayName);
  const description = str(model.description);
  if (!IMAGE_MODEL.test(`${id} ${displayName ?? ""}`)) return undefined;
  if (!strings(model.supportedGenerationMethods).includes("generateContent")) return undefined;
  return listedModel(instance, id, capabilitiesOf(id), "detected", {
    ...(displayName && { displayName }),
    ...(description && { description }),
  });
}
