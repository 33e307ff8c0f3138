/*
 * Runs Stability's models on Amazon Bedrock, one request for each job, with the pictures in the
 * answer itself. The address has to name the region, because the signature needs it, so generate
 * stops before sending if regionOf finds none. After that the body is built, authorized and sent,
 * and results pairs each picture with its seed and its reason for being withheld. Errors are told
 * with the request's secrets known, so that they can be masked.
 */
import { SERVICES } from "@velmora/protocol/build";
import { arr, num, parseJson, rec, str } from "../../loose-values.ts";
import { mergedHeaders } from "../../providers/http/provider-request.ts";
import { toBase64 } from "../../providers/images/data-url.ts";
import type { HealthResult } from "../../providers/model-adapter.ts";
import { unwell } from "../../providers/unwell.ts";
import { catalogModels } from "../catalog/catalog-models.ts";
import { BEDROCK_MODEL_IDS, BEDROCK_MODELS } from "../catalog/stability-models.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { guardImages } from "../requests/guard-images.ts";
import { bytesOfBase64 } from "../requests/result-bytes.ts";
import { failure, failureOf, noImage, refusal } from "../requests/service-answers.ts";
import { signV4 } from "./sign-v4.ts";
import { IMAGE_STRENGTH } from "./stability.ts";

const SERVICE = "bedrock";
const INPAINT_MODEL = "us.stability.stable-image-inpaint-v1:0";
const EXAMPLE = SERVICES.bedrock.api;

interface BedrockOptions {
  /**
   * The time is part of the signature, so a caller that needs a repeatable one can pass its own
   * clock.
   */
  readonly now?: () => Date;
}

/** Stability's models, as Amazon Bedrock runs them. */
export function createBedrock(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  { now = () => new Date() }: BedrockOptions = {},
): ImageAdapter {
  return {
    type: "bedrock",
    listModels: async () => catalogModels(instance, BEDROCK_MODEL_IDS, BEDROCK_MODELS),
    health: async () => healthOf(instance),
    generate: (request) =>
      guardImages(request, instance, () => generate(instance, deps, request, now)),
  };
}

/**
 * Nothing is sent here: only the form of the address and the presence of a key are checked. A key
 * that the service would reject still passes, and there is no latency to report.
 */
function healthOf({ baseUrl, apiKey }: ImageInstance): HealthResult {
  if (!regionOf(baseUrl)) return unwell(`The address should look like ${EXAMPLE}.`);
  if (!apiKey) return unwell("This needs a Bedrock API key, or an access key and secret.");
  return { ok: true, latencyMs: null, warnings: [] };
}

function regionOf(baseUrl: string): string | undefined {
  const host = URL.parse(baseUrl)?.hostname ?? "";
  // The whole host must match, so a region is never taken from some other address. The one
  // captured part is the region, such as us-west-2, with or without the "-fips" ending before it.
  // An address that can't be parsed gives no region.
  return /^bedrock-runtime(?:-fips)?\.([a-z\d-]+)\.amazonaws\.com$/.exec(host)?.[1];
}

async function* generate(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
  now: () => Date,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { baseUrl } = instance;
  const region = regionOf(baseUrl);
  if (!region) {
    const message = `${baseUrl} doesn't say which AWS region to use. It should look like ${EXAMPLE}.`;
    yield failure({ code: "provider_error", message, retryable: false });
    return;
  }
  // A mask means something only together with the picture it covers. Without one the request's own
  // model is kept.
  const isInpainting = request.mask !== undefined && request.references.length > 0;
  const model = isInpainting ? INPAINT_MODEL : request.model;
  const path = `/model/${encodeURIComponent(model)}/invoke`;
  // The signature covers this very text and the path, so both are made once and the same strings
  // are signed and sent. Any change to them after signing would make the service reject the
  // request.
  const body = JSON.stringify(invokeBody(request));
  const auth = authorization(instance, region, path, body, now());
  const response = await deps.fetch(baseUrl + path, {
    method: "POST",
    headers: mergedHeaders(
      instance.headers,
      { "content-type": "application/json", accept: "application/json" },
      auth,
    ),
    body,
    signal: request.signal,
  });
  // About a wrong signature the service quotes what it should have signed, with the session's token.
  const secretive = { ...instance, headers: { ...instance.headers, ...auth } };
  if (!response.ok) yield await failureOf(secretive, response);
  else yield* results(instance, rec(parseJson(await response.text())));
}

function invokeBody(request: ImageRequest): object {
  const { prompt, negativePrompt, seed, aspectRatio, references, mask } = request;
  const [first] = references;
  const shared = { prompt, output_format: "png", negative_prompt: negativePrompt, seed };
  // The ratio is sent only when there is no picture to start from. JSON.stringify drops the shared
  // fields that are undefined.
  if (!first) return { ...shared, aspect_ratio: aspectRatio };
  const image = toBase64(first.bytes);
  // The masked form has neither mode nor strength, which belong to image-to-image. A mask without
  // a picture doesn't get this far.
  if (mask) return { ...shared, image, mask: toBase64(mask.bytes) };
  return { ...shared, mode: "image-to-image", image, strength: IMAGE_STRENGTH };
}

/** The key is either one of Bedrock's own, or an access key and its secret with a colon between. */
function authorization(
  { baseUrl, apiKey = "" }: ImageInstance,
  region: string,
  path: string,
  body: string,
  time: Date,
): Record<string, string> {
  // "id:secret" gives a signed request, and "id:secret:token" adds the session token. A key
  // without a colon leaves secretKey undefined and is sent as a bearer token.
  const [accessKey = "", secretKey, sessionToken] = apiKey.split(":");
  if (secretKey === undefined) return { authorization: `Bearer ${apiKey}` };
  return signV4({
    accessKey,
    secretKey,
    ...(sessionToken && { sessionToken }),
    region,
    service: SERVICE,
    method: "POST",
    path,
    headers: { host: new URL(baseUrl).host, "content-type": "application/json" },
    body,
    time,
  });
}

function* results(
  instance: ImageInstance,
  answer: Readonly<Record<string, unknown>>,
): Generator<ImageEvent, void, undefined> {
  // Pictures, seeds and reasons belong together by position. A null becomes an empty text instead
  // of being removed, since removing it would shift the later reasons onto the wrong pictures.
  const reasons = arr(answer.finish_reasons).map((reason) => str(reason) ?? "");
  const seeds = arr(answer.seeds);
  let count = 0;
  for (const [at, entry] of arr(answer.images).entries()) {
    const image = str(entry);
    // Any reason at a picture's position means that it doesn't count, even if it came with data.
    if (!image || reasons[at]) continue;
    count += 1;
    const seed = num(seeds[at]);
    yield { type: "image", bytes: bytesOfBase64(image), ...(seed !== undefined && { seed }) };
  }
  // One good picture is enough to finish as done, whatever happened to the others. Otherwise the
  // first reason decides: one that speaks of a filter is a refusal, and only "Inference error" is
  // marked as worth another try.
  const reason = reasons.find(Boolean);
  if (count > 0) yield { type: "finish", reason: "done" };
  else if (reason && /filter/i.test(reason)) yield refusal(instance, reason);
  else yield noImage(instance, reason, reason === "Inference error");
}
