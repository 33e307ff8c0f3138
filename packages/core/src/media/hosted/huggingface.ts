/*
 * Makes pictures through whichever service behind Hugging Face's router runs the wanted model. A
 * generation first asks the public hub which services have the model, then picks one that has an
 * entry in `HUGGINGFACE_ROUTES` and hands the request over to that route, whose events it passes
 * on. The hub also supplies the model list. Instance headers with the key go to the router's
 * health check and to the routes, and never to the hub.
 */
import { arr, rec, str } from "../../loose-values.ts";
import { bearer, jsonHeaders, probe, requestJson } from "../../providers/http/provider-request.ts";
import { HUGGINGFACE_CAPABILITIES } from "../catalog/huggingface-capabilities.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
  ListedMediaModel,
} from "../media-adapter.ts";
import { guardImages } from "../requests/guard-images.ts";
import { failure, listedModel } from "../requests/service-answers.ts";
import { HUGGINGFACE_ROUTES } from "./huggingface-routes.ts";

/** Public, so it gets neither the key nor the provider's headers. */
const HUB = "https://huggingface.co/api/models";
const POLL_MS = 1000;

interface HuggingFaceOptions {
  readonly pollMs?: number;
}

/** Hugging Face's router, behind which several services run the models. */
export function createHuggingFace(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  { pollMs = POLL_MS }: HuggingFaceOptions = {},
): ImageAdapter {
  const headers = jsonHeaders(instance, bearer(instance));
  return {
    type: "huggingface",
    listModels: (signal) => listModels(instance, deps, signal),
    health: (signal) => probe(deps, instance, `${instance.baseUrl}/v1/models`, headers, signal),
    generate: (request) =>
      guardImages(request, instance, () => generate(instance, deps, request, headers, pollMs)),
  };
}

async function listModels(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  signal?: AbortSignal,
): Promise<ListedMediaModel[]> {
  // Asking for the providers in the route table keeps out models that none of the routes could
  // serve.
  const query = new URLSearchParams({
    inference_provider: [...HUGGINGFACE_ROUTES.keys()].join(","),
    pipeline_tag: "text-to-image",
    limit: "30",
  });
  const options = { headers: {}, signal };
  // When the hub can't be reached the list shrinks to the typed models instead of failing.
  const answer = await requestJson(deps, instance, `${HUB}?${query}`, options).catch(() => []);
  const found = arr(answer).flatMap((model) => str(rec(model).id) || []);
  const { models: typed } = instance;
  // Typed models come first, and one that the hub also lists appears once, as "default".
  return [
    ...typed.map((id) => listedModel(instance, id, HUGGINGFACE_CAPABILITIES, "default")),
    ...found
      .filter((id) => !typed.includes(id))
      .map((id) => listedModel(instance, id, HUGGINGFACE_CAPABILITIES, "detected")),
  ];
}

async function* generate(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
  headers: Readonly<Record<string, string>>,
  pollMs: number,
): AsyncGenerator<ImageEvent, void, undefined> {
  // "maker/x:together" gives the id "maker/x" and the pinned provider "together"; without a colon
  // `pinned` is undefined and the choice is made below.
  const [id = "", pinned] = request.model.split(":");
  const mapping = await readMapping(deps, id, request.signal);
  const live = Object.keys(mapping).filter((name) => rec(mapping[name]).status === "live");
  // A pinned provider is taken without a look at its status. Otherwise the first live one in the
  // order of the route table wins, whatever order the hub names them in.
  const provider = pinned ?? [...HUGGINGFACE_ROUTES.keys()].find((name) => live.includes(name));
  const route = HUGGINGFACE_ROUTES.get(provider ?? "");
  if (!provider || !route) {
    const message = whyNobody(id, pinned, live);
    yield failure({ code: "provider_error", message, retryable: false });
    return;
  }
  // A pinned provider may be absent from the mapping, in which case the model goes by its Hugging
  // Face id.
  const modelId = str(rec(mapping[provider]).providerId) || id;
  yield* route({ instance, deps, request, headers, pollMs, modelId });
}

/** Which services run the model, and what each calls it. */
async function readMapping(
  deps: ImageAdapterDeps,
  id: string,
  signal: AbortSignal,
): Promise<Readonly<Record<string, unknown>>> {
  // Each part is encoded on its own, because encoding the whole id would turn the slash between
  // maker and model into %2F.
  const path = id.split("/").map(encodeURIComponent).join("/");
  const url = `${HUB}/${path}?expand[]=inferenceProviderMapping`;
  const response = await deps.fetch(url, { signal });
  // Thrown, not yielded, so the caller has to turn it into an event; any status outside 200 to 299
  // ends up here.
  if (!response.ok) throw new Error(`Hugging Face doesn't know the model "${id}".`);
  return rec(rec(await response.json()).inferenceProviderMapping);
}

/**
 * The pin is checked first, since with one set the live providers played no part in the choice.
 */
function whyNobody(id: string, pinned: string | undefined, live: readonly string[]): string {
  if (pinned !== undefined) return `Velmora can't speak to the provider "${pinned}" yet.`;
  return live.length > 0
    ? `${id} is only served by ${live.join(", ")}, which Velmora can't speak to through Hugging Face yet.`
    : `No provider is serving ${id} right now.`;
}
