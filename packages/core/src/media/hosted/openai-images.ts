import { arr, num, parseJson, rec, str } from "../../loose-values.ts";
import { bearer, jsonHeaders, probe } from "../../providers/http/provider-request.ts";
import { transparentChanges } from "../masks/mask-forms.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
  MediaSource,
} from "../media-adapter.ts";
import { fileField } from "../requests/form-fields.ts";
import { guardImages } from "../requests/guard-images.ts";
import { type FormField, multipart } from "../requests/multipart.ts";
import { PaidJob } from "../requests/paid-job.ts";
import { bytesOfBase64 } from "../requests/result-bytes.ts";
import { failureOf, noImage, refusal, usageEvent } from "../requests/service-answers.ts";
import { imageStream, isStream } from "./image-stream.ts";
import { localEdit, localFields } from "./localai.ts";
import { type ImageFields, imageFields, referenceUrl } from "./openai-image-fields.ts";
import { answersListing, openAiImageModels } from "./openai-image-models.ts";

const AZURE_API_VERSION = "2025-04-01-preview";
const STREAMED = { stream: true, partial_images: 2 };

/** OpenAI's API for pictures, and the many services and servers that copy it. */
export function createOpenAiImages(instance: ImageInstance, deps: ImageAdapterDeps): ImageAdapter {
  const auth = authOf(instance);
  return {
    type: "openai-images",
    listModels: (signal) => openAiImageModels(instance, deps, auth, signal),
    health: async (signal) =>
      answersListing(instance)
        ? probe(deps, instance, `${instance.baseUrl}/v1/models`, auth, signal)
        : { ok: true, latencyMs: null, warnings: [] },
    generate: (request) => guardImages(request, instance, () => generate(instance, deps, request)),
  };
}

function authOf(instance: ImageInstance): Record<string, string> {
  const { preset, apiKey } = instance;
  return preset === "azure" && apiKey ? { "api-key": apiKey } : bearer(instance);
}

async function* generate(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { url, isStreamed, ...init } = await jobRequest(instance, request);
  const response = await deps.fetch(url, { method: "POST", ...init, signal: request.signal });
  if (!response.ok) yield await failureOf(instance, response);
  else if (isStreamed && isStream(response)) yield* imageStream(instance, response, request.signal);
  else yield* results(instance, deps, response, request.signal);
}

interface JobRequest {
  readonly url: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: string | Uint8Array<ArrayBuffer>;
  readonly isStreamed: boolean;
}

async function jobRequest(instance: ImageInstance, request: ImageRequest): Promise<JobRequest> {
  const { preset } = instance;
  const { references, capabilities, count } = request;
  const headers = jsonHeaders(instance, authOf(instance));
  const fields = localFields(instance, request, imageFields(preset, request));
  const local = localEdit(instance, request, fields);
  if (local) {
    return { url: local.url, headers, body: JSON.stringify(local.body), isStreamed: false };
  }
  const isStreamed = capabilities.previews && count === 1;
  const streamed = isStreamed ? STREAMED : {};
  const asJson = (action: "generations" | "edits", more: ImageFields = {}): JobRequest => ({
    url: actionUrl(instance, request.model, action),
    headers,
    body: JSON.stringify({ ...fields, ...more, ...streamed }),
    isStreamed,
  });
  if (references.length === 0 || preset === "together") return asJson("generations");
  if (preset === "xai") {
    const images = references.map((image) => ({ url: referenceUrl(image), type: "image_url" }));
    return asJson("edits", images.length === 1 ? { image: images[0] } : { images });
  }
  const form = multipart(await editForm({ ...fields, ...streamed }, request));
  return {
    url: actionUrl(instance, request.model, "edits"),
    headers: { ...headers, "content-type": form.contentType },
    body: form.body,
    isStreamed,
  };
}

function actionUrl({ preset, baseUrl }: ImageInstance, model: string, action: string): string {
  if (preset !== "azure") return `${baseUrl}/v1/images/${action}`;
  const deployment = encodeURIComponent(model);
  return `${baseUrl}/openai/deployments/${deployment}/images/${action}?api-version=${AZURE_API_VERSION}`;
}

async function editForm(fields: ImageFields, request: ImageRequest): Promise<FormField[]> {
  const { references, mask } = request;
  const name = references.length === 1 ? "image" : "image[]";
  return [
    ...Object.entries(fields).map(([field, value]) => ({ name: field, value: String(value) })),
    ...references.map((image) => fileField(name, image)),
    ...(mask ? [fileField("mask", await transparentChanges(mask))] : []),
  ];
}

async function* results(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  response: Response,
  signal: AbortSignal,
): AsyncGenerator<ImageEvent, void, undefined> {
  const answer = rec(parseJson(await response.text()));
  let count = 0;
  let isWithheld = false;
  for (const entry of arr(answer.data).map(rec)) {
    if (entry.respect_moderation === false) {
      isWithheld = true;
      continue;
    }
    const source = await sourceOf(instance, deps, entry, signal);
    if (!source) continue;
    count += 1;
    const seed = num(entry.seed);
    const revisedPrompt = str(entry.revised_prompt);
    yield {
      type: "image",
      ...source,
      ...(seed !== undefined && { seed }),
      ...(revisedPrompt && { revisedPrompt }),
    };
  }
  const usage = usageEvent(answer.usage);
  if (usage) yield usage;
  if (count > 0) yield { type: "finish", reason: "done" };
  else yield isWithheld ? refusal(instance) : noImage(instance);
}

/** A server's own addresses may need the key; all others are read without it, and by somebody else. */
async function sourceOf(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  { b64_json, b64, url: given }: Readonly<Record<string, unknown>>,
  signal: AbortSignal,
): Promise<MediaSource | undefined> {
  const image = str(b64_json) ?? str(b64);
  if (image) return { bytes: bytesOfBase64(image) };
  const url = str(given);
  if (!url) return undefined;
  const isOwn = URL.parse(url)?.origin === new URL(instance.baseUrl).origin;
  if (!isOwn) return { url };
  const paid = new PaidJob(instance, deps, { headers: authOf(instance), signal });
  return paid.result(url, async (answer) => {
    if (!answer.ok) throw new Error(`Fetching the image failed (${answer.status}).`);
    return { bytes: new Uint8Array(await answer.arrayBuffer()) };
  });
}
