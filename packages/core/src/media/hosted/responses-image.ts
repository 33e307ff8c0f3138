/*
 * Makes pictures through a person's ChatGPT sign-in and turns the service's answers into a stream
 * of image events. A request passes guardImages and goes first to the images route; when that
 * answers 404 or 405, it goes to the responses route, where a text model is made to call the image
 * tool and the reply is read as server-sent events. The choice of text model is the one piece of
 * state that requests share, kept in the PlanImages made for each signed-in adapter. Failed
 * statuses, streamed errors and replies without a picture end in a finish event, while a missing
 * response body throws.
 */
import { arr, num, parseJson, rec, str } from "../../loose-values.ts";
import { messageOf } from "../../message-of.ts";
import type { PlanAccess } from "../../providers/chatgpt/chatgpt-auth.ts";
import { CHATGPT_BASE_URL, codexFetch } from "../../providers/chatgpt/codex-fetch.ts";
import { parseSSE } from "../../providers/http/sse-reader.ts";
import { dataUrl } from "../../providers/images/data-url.ts";
import type { HealthResult } from "../../providers/model-adapter.ts";
import { httpError } from "../../providers/provider-errors.ts";
import { redact } from "../../providers/redact.ts";
import { unwell } from "../../providers/unwell.ts";
import { unlessAborted } from "../../unless-aborted.ts";
import { HOSTED_DEFAULTS, lookUp } from "../catalog/capability-table.ts";
import { OPENAI_MODELS } from "../catalog/openai-models.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageFinish,
  ImageInput,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { guardImages } from "../requests/guard-images.ts";
import { bytesOfBase64 } from "../requests/result-bytes.ts";
import {
  failure,
  listedModel,
  noImage,
  refusal,
  soundsRefused,
  streamedError,
} from "../requests/service-answers.ts";

/**
 * The one model that is listed. It isn't sent to the service: the images route gets DIRECT_MODEL,
 * the responses route a text model.
 */
const MODEL_ID = "chatgpt-plan-image";
const DIRECT_MODEL = "gpt-image-2";
/**
 * Stands in when the list of models can't be read, lists nothing visible, or its first entry has
 * no slug.
 */
const FALLBACK_TEXT_MODEL = "gpt-5.5";
const MAX_INPUTS = 5;
const PARTIAL_IMAGES = 2;
const INSTRUCTIONS =
  "Make the image the person describes with the image_generation tool, then stop. Write no text.";
const NO_SIGN_IN = "This backend has no way to sign in with ChatGPT.";
const MODELS_MS = 20_000;
/**
 * The sort place of a model without a priority, behind those with ordinary small numbers.
 */
const LAST = 1_000_000;

/**
 * The order matters: the plan's own limits come after the spread and so replace what the table
 * says of the direct model.
 */
const CAPABILITIES = {
  ...lookUp(OPENAI_MODELS, DIRECT_MODEL, HOSTED_DEFAULTS),
  family: "chatgpt-plan",
  maxCount: 1,
  mask: false,
  maxReferences: MAX_INPUTS,
};

/** Pictures under a person's ChatGPT plan, with its sign-in and its limits. */
export function createResponsesImage(
  instance: ImageInstance,
  { fetch, chatgpt }: ImageAdapterDeps,
): ImageAdapter {
  if (!chatgpt) return withoutSignIn();
  // Made once per adapter, so the text model chosen for one request serves the later ones too.
  const plan = new PlanImages(instance, codexFetch(fetch, chatgpt));
  const displayName = "ChatGPT Images";
  return {
    type: "responses-image",
    listModels: async () => [
      listedModel(instance, MODEL_ID, CAPABILITIES, "catalog", { displayName }),
    ],
    health: (signal) => signInHealth(chatgpt, signal),
    generate: (request) => guardImages(request, instance, () => plan.generate(request)),
  };
}

function withoutSignIn(): ImageAdapter {
  return {
    type: "responses-image",
    listModels: async () => [],
    health: async () => unwell(NO_SIGN_IN),
    async *generate() {
      // The missing sign-in is told as an event, so callers read it like any other failed request.
      yield failure({ code: "provider_auth", message: NO_SIGN_IN, retryable: false });
    },
  };
}

/**
 * Asks for credentials and no picture, so a good result means that the person is signed in, not
 * that the plan includes images.
 */
async function signInHealth(
  chatgpt: PlanAccess,
  signal: AbortSignal | undefined,
): Promise<HealthResult> {
  const start = performance.now();
  try {
    // credentials() takes no signal, so the wait for it is tied to the signal instead.
    await unlessAborted(chatgpt.credentials(), signal);
  } catch (error) {
    // A check that was stopped throws the abort reason; without this line it would be reported as
    // a sign-in problem.
    signal?.throwIfAborted();
    return unwell(error instanceof Error ? messageOf(error) : "Not signed in.");
  }
  return { ok: true, latencyMs: Math.round(performance.now() - start), warnings: [] };
}

class PlanImages {
  readonly #instance: ImageInstance;
  readonly #fetch: typeof fetch;
  /** The model that is told to call the tool, chosen once. */
  #textModel: Promise<string> | undefined;

  constructor(instance: ImageInstance, planFetch: typeof fetch) {
    this.#instance = instance;
    this.#fetch = planFetch;
  }

  async *generate(request: ImageRequest): AsyncGenerator<ImageEvent, void, undefined> {
    // yield* passes the route's events on and then gives its return value. True means that the
    // route answered, be it with a failure, so the request isn't made a second time by tool.
    const hasAnswered = yield* this.#byImagesRoute(request);
    if (hasAnswered) return;
    // The promise is stored before anything is awaited, so requests that arrive together share one
    // lookup. It doesn't reject, but a fallback chosen after a failed lookup is kept as well.
    this.#textModel ??= this.#chooseTextModel();
    // Stopping this request ends its own wait and leaves the lookup running for the others.
    const model = await unlessAborted(this.#textModel, request.signal);
    yield* this.#byTool(request, model);
  }

  /** @returns false when the service has no such route */
  async *#byImagesRoute(request: ImageRequest): AsyncGenerator<ImageEvent, boolean, undefined> {
    const { prompt, references, signal } = request;
    // With references the picture is an edit of them, and they travel in the JSON body as data
    // URLs.
    const action = references.length > 0 ? "edits" : "generations";
    const response = await this.#post(`/images/${action}`, signal, {
      model: DIRECT_MODEL,
      prompt,
      n: 1,
      ...lookOf(request),
      ...(references.length > 0 && {
        images: references.map((image) => ({ image_url: urlOf(image) })),
      }),
    });
    // These two statuses mean that there is no such route. No event has been given yet, so the
    // caller can still start over with the tool.
    if (response.status === 404 || response.status === 405) {
      // The body won't be read, so it is cancelled to let go of the connection.
      await response.body?.cancel();
      return false;
    }
    if (!response.ok) {
      yield await this.#turnedDown(response);
      return true;
    }
    const { data } = rec(parseJson(await response.text()));
    // An entry without picture data becomes an empty list and drops out, so two entries with one
    // empty give one image.
    const images = arr(data).flatMap((entry) => imageOf(rec(entry).b64_json, rec(entry)) ?? []);
    yield* images;
    yield images.length > 0 ? { type: "finish", reason: "done" } : noImage(this.#instance);
    return true;
  }

  async *#byTool(
    request: ImageRequest,
    model: string,
  ): AsyncGenerator<ImageEvent, void, undefined> {
    const { prompt, references, signal } = request;
    const images = references.map((image) => ({ type: "input_image", image_url: urlOf(image) }));
    // Size, quality and background belong to the tool here, while on the images route they sit at
    // the top of the body.
    const tool = {
      type: "image_generation",
      output_format: "png",
      partial_images: PARTIAL_IMAGES,
      ...lookOf(request),
    };
    // tool_choice makes the text model call the image tool instead of answering in words, and the
    // reply is streamed so that previews can be shown on the way.
    const response = await this.#post("/responses", signal, {
      model,
      instructions: INSTRUCTIONS,
      input: [{ role: "user", content: [{ type: "input_text", text: prompt }, ...images] }],
      tools: [tool],
      tool_choice: { type: "image_generation" },
      stream: true,
      store: false,
    });
    if (!response.ok) yield await this.#turnedDown(response);
    else if (response.body) yield* this.#readReply(response.body, signal);
    else throw new Error(`${this.#instance.name} sent an empty answer.`);
  }

  /**
   * Passes on events as they come and gathers the text beside them, which is needed at the end to
   * explain a reply without a picture.
   */
  async *#readReply(
    body: ReadableStream<Uint8Array>,
    signal: AbortSignal,
  ): AsyncGenerator<ImageEvent, void, undefined> {
    let count = 0;
    let words = "";
    for await (const events of parseSSE(body, signal)) {
      for (const { event, data } of events) {
        const record = rec(parseJson(data));
        // The type inside the data goes before the name of the server-sent event, which serves
        // when the data has none.
        const type = str(record.type) ?? event;
        if (type === "response.output_text.delta") words += str(record.delta) ?? "";
        const told = this.#read(type, record);
        if (!told) continue;
        if (told.type === "image") count += 1;
        yield told;
        // A failed or incomplete response ends the reply at once, even after a picture, so there
        // is never a second finish event.
        if (told.type === "finish") return;
      }
    }
    // Pictures are checked first, so words beside a finished picture can't turn it into a refusal.
    // Without one, "That is prohibited." becomes a refusal and "What size?" the reason that no
    // image came.
    if (count > 0) yield { type: "finish", reason: "done" };
    else if (soundsRefused(words)) yield refusal(this.#instance, words);
    else yield noImage(this.#instance, words);
  }

  /**
   * Turns one streamed event into an image event. Undefined means that there is nothing to pass
   * on, as for text, unknown types and a preview without data.
   */
  #read(type: string, record: Readonly<Record<string, unknown>>): ImageEvent | undefined {
    const response = rec(record.response);
    switch (type) {
      case "response.image_generation_call.partial_image": {
        const data = str(record.partial_image_b64);
        return data ? { type: "preview", mime: "image/png", data } : undefined;
      }
      case "response.image_generation_call.generating":
      case "response.image_generation_call.in_progress":
        return { type: "progress" };
      case "response.output_item.done": {
        // Finished items of other kinds, such as a text message, arrive under the same event type
        // and are passed over.
        const item = rec(record.item);
        return item.type === "image_generation_call" ? imageOf(item.result, item) : undefined;
      }
      case "response.failed":
        return streamedError(this.#instance, rec(response.error));
      case "error":
        // This event carries the error's fields itself, while a failed response keeps them under
        // response.error.
        return streamedError(this.#instance, record);
      case "response.incomplete":
        // The last argument marks the failure as one that may be retried; a reply that merely
        // ended in words goes without it.
        return noImage(this.#instance, str(rec(response.incomplete_details).reason), true);
      default:
        return undefined;
    }
  }

  /** Belongs to no request: one that is stopped must not choose for those after it. */
  async #chooseTextModel(): Promise<string> {
    try {
      // Has a time limit of its own, 20 seconds, in place of a request's signal.
      const signal = AbortSignal.timeout(MODELS_MS);
      const response = await this.#fetch(`${CHATGPT_BASE_URL}/models`, { signal });
      // Lowest priority first among the visible models, and equal ones keep the service's order.
      // Nothing visible leaves first undefined, which leads to the fallback below.
      const [first] = arr(rec(await response.json()).models)
        .map(rec)
        .filter(({ visibility }) => visibility === "list")
        .toSorted((a, b) => (num(a.priority) ?? LAST) - (num(b.priority) ?? LAST));
      return str(first?.slug) ?? FALLBACK_TEXT_MODEL;
    } catch {
      return FALLBACK_TEXT_MODEL;
    }
  }

  /**
   * Sets no sign-in header: the fetch in use was already wrapped with the person's ChatGPT access
   * when the adapter was made.
   */
  #post(path: string, signal: AbortSignal, body: object): Promise<Response> {
    return this.#fetch(CHATGPT_BASE_URL + path, {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify(body),
      signal,
    });
  }

  /** A plan without pictures is told of in words that can sound like a refusal. */
  async #turnedDown(response: Response): Promise<ImageFinish> {
    const { status } = response;
    // Reads a clone, because a body can be read once and httpError is given the response itself.
    // If the read fails, the text is empty and the status still decides.
    const body = await response
      .clone()
      .text()
      .catch(() => "");
    const error = await httpError(response, this.#instance);
    // Sign-in, rate limit and server trouble say nothing about the plan or the prompt, so they
    // keep the error that httpError made.
    if (status === 429 || status >= 500 || status === 401) return failure(error);
    // A body that names the tool is about the plan, even when it sounds refused: "Tool choice
    // 'image_generation' is blocked." falls through to the message below.
    if (soundsRefused(body) && !/image_generation|tool/i.test(body)) {
      return refusal(this.#instance, error.message);
    }
    const told = redact(error.message, this.#instance);
    const message = `The ChatGPT Plan backend didn't accept this image request (${status}), so images may not be available on this plan through Velmora. It said: ${told}`;
    return failure({ code: "provider_error", message, retryable: false });
  }
}

/**
 * From a request's quality to the service's word for it: draft is sent as "low".
 */
const QUALITIES = { draft: "low", standard: "medium", high: "high" } as const;

/** What both routes are told of the picture, beside its description. */
const lookOf = ({ quality, width, height, transparent }: ImageRequest) => ({
  quality: QUALITIES[quality],
  ...(width && height && { size: `${width}x${height}` }),
  ...(transparent && { background: "transparent" }),
});

const urlOf = ({ mime, bytes }: ImageInput) => dataUrl(mime, bytes);

/**
 * Serves both routes, which keep the base64 under different names but the revised prompt under the
 * same one. Missing or empty data gives undefined, and an empty revised prompt is left out.
 */
function imageOf(
  data: unknown,
  { revised_prompt }: Readonly<Record<string, unknown>>,
): ImageEvent | undefined {
  const image = str(data);
  if (!image) return undefined;
  const revisedPrompt = str(revised_prompt);
  return {
    type: "image",
    bytes: bytesOfBase64(image),
    ...(revisedPrompt && { revisedPrompt }),
  };
}
