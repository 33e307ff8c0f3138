import { arr, num, parseJson, rec, str } from "../../loose-values.ts";
import { apiUrl } from "../../providers/http/api-url.ts";
import {
  bearer,
  jsonHeaders,
  mergedHeaders,
  probe,
} from "../../providers/http/provider-request.ts";
import { sniffMime } from "../../providers/images/image-header.ts";
import { mistralErrorMessage } from "../../providers/mistral/mistral-errors.ts";
import { classifyError, exceptionError } from "../../providers/provider-errors.ts";
import { redact } from "../../providers/redact.ts";
import { aspect, HOSTED_DEFAULTS } from "../catalog/capability-table.ts";
import { parseRatio } from "../image-sizes.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageFinish,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { guardImages } from "../requests/guard-images.ts";
import {
  failure,
  listedModel,
  noImage,
  REFUSAL_STATUSES,
  refusal,
  soundsRefused,
} from "../requests/service-answers.ts";
import { waitFor } from "../requests/wait-for.ts";

const MODEL_ID = "image_generation";
const CHAT_MODEL = "mistral-medium-latest";
const FORCE_TOOL = { tool_choice: "any" };
const INSTRUCTIONS = [
  "You make images and nothing else.",
  "Call the image_generation tool exactly once.",
  "The message is a description of the image, and its last line may give an aspect ratio.",
  "Give the tool the description word for word, followed by that aspect ratio.",
  "Do not reword, shorten or add to the description, do not ask questions, and write no text of your own.",
].join(" ");

const RATIOS = ["1:1", "16:9", "9:16", "3:2", "2:3", "4:3", "3:4", "21:9", "9:21"];

const MISTRAL_IMAGE_CAPABILITIES = {
  ...HOSTED_DEFAULTS,
  family: "mistral-images",
  sizes: aspect(RATIOS),
  maxCount: 1,
};

/** How a model says that it won't. */
const DECLINED =
  /\b(?:unable to|not able to|can(?:no|['’])?t|won['’]t|will not) (?:help|assist|create|generate|make|produce|draw)\b/i;

const DOWNLOAD_ATTEMPTS = 3;
const DOWNLOAD_RETRY_MS = 1000;

interface MistralImagesOptions {
  readonly downloadRetryMs?: number;
}

/** Mistral has no API for pictures, but its chat models have a tool that makes them. */
export function createMistralImages(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  { downloadRetryMs = DOWNLOAD_RETRY_MS }: MistralImagesOptions = {},
): ImageAdapter {
  const displayName = "Mistral image generation (FLUX)";
  const modelsUrl = apiUrl(instance.baseUrl, "/v1/models");
  return {
    type: "mistral-images",
    listModels: async () => [
      listedModel(instance, MODEL_ID, MISTRAL_IMAGE_CAPABILITIES, "catalog", { displayName }),
    ],
    health: (signal) => probe(deps, instance, modelsUrl, headersOf(instance), signal),
    generate: (request) =>
      guardImages(request, instance, () => generate(instance, deps, request, downloadRetryMs)),
  };
}

const headersOf = (instance: ImageInstance) => mergedHeaders(instance.headers, bearer(instance));

async function* generate(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
  retryMs: number,
): AsyncGenerator<ImageEvent, void, undefined> {
  const response = await startConversation(instance, deps, request);
  if (!response.ok) {
    yield await conversationFailure(instance, response);
    return;
  }
  const json = rec(parseJson(await response.text()));
  const { fileIds, text, hasToolRun } = readAnswer(json);
  const { prompt_tokens, completion_tokens } = rec(json.usage);
  const [input, output] = [num(prompt_tokens), num(completion_tokens)];
  if (input !== undefined || output !== undefined) {
    yield {
      type: "usage",
      ...(input !== undefined && { input }),
      ...(output !== undefined && { output }),
    };
  }
  let trouble: ImageFinish | undefined;
  for (const fileId of fileIds) {
    const file = await download(instance, deps, fileId, request.signal, retryMs);
    if (file.type === "image") yield file;
    else trouble ??= file;
  }
  if (trouble) yield trouble;
  else if (fileIds.length > 0) yield { type: "finish", reason: "done" };
  else if (soundsRefused(text) || DECLINED.test(text)) yield refusal(instance, text);
  else yield noImage(instance, text || silence(hasToolRun));
}

const silence = (hasToolRun: boolean) =>
  hasToolRun
    ? "its image tool ran and returned no file"
    : "its chat model answered without calling the image tool";

async function startConversation(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
): Promise<Response> {
  const body = {
    model: CHAT_MODEL,
    inputs: inputsOf(request),
    instructions: INSTRUCTIONS,
    tools: [{ type: "image_generation" }],
    stream: false,
    store: false,
  };
  const send = (more: object) =>
    deps.fetch(apiUrl(instance.baseUrl, "/v1/conversations"), {
      method: "POST",
      headers: jsonHeaders(instance, bearer(instance)),
      body: JSON.stringify({ ...body, ...more }),
      signal: request.signal,
    });
  const response = await send({ completion_args: FORCE_TOOL });
  if (response.status !== 400 && response.status !== 422) return response;
  // Not every version of the service lets a tool be forced.
  const refused = await response.clone().text();
  return refused.includes("tool_choice") ? send({}) : response;
}

function inputsOf({ prompt, aspectRatio }: ImageRequest): string {
  if (!aspectRatio) return prompt;
  return `${prompt}\n\nAspect ratio: ${aspectRatio} (${orientationOf(aspectRatio)})`;
}

function orientationOf(aspectRatio: string): string {
  const ratio = parseRatio(aspectRatio) ?? 1;
  if (ratio === 1) return "square";
  return ratio > 1 ? "landscape" : "portrait";
}

interface Answer {
  readonly fileIds: readonly string[];
  /** What the model said. */
  readonly text: string;
  readonly hasToolRun: boolean;
}

function readAnswer({ outputs }: Readonly<Record<string, unknown>>): Answer {
  const records = arr(outputs).map(rec);
  const content = records
    .filter(({ type }) => type === "message.output")
    .flatMap((message) => {
      const text = str(message.content);
      return text === undefined ? arr(message.content).map(rec) : { type: "text", text };
    });
  return {
    fileIds: content.flatMap((part) => (part.type === "tool_file" && str(part.file_id)) || []),
    text: content
      .flatMap((part) => (part.type === "text" && str(part.text)) || [])
      .join("")
      .trim(),
    hasToolRun: records.some(({ type, name }) => type === "tool.execution" && name === MODEL_ID),
  };
}

type DownloadedFile = Extract<ImageEvent, { type: "image" }> | ImageFinish;

async function download(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  fileId: string,
  signal: AbortSignal,
  retryMs: number,
): Promise<DownloadedFile> {
  const url = apiUrl(instance.baseUrl, `/v1/files/${encodeURIComponent(fileId)}/content`);
  const headers = { ...headersOf(instance), accept: "application/octet-stream" };
  for (let attempt = 1; ; attempt += 1) {
    const isLast = attempt === DOWNLOAD_ATTEMPTS;
    try {
      const response = await deps.fetch(url, { headers, signal });
      if (response.ok) return pictureIn(instance, new Uint8Array(await response.arrayBuffer()));
      if (isLast || !isBusy(response)) return await downloadFailure(instance, response);
      await response.body?.cancel();
    } catch (cause) {
      signal.throwIfAborted();
      if (isLast) return failure({ ...exceptionError(cause, instance), retryable: false });
    }
    await waitFor(retryMs, signal);
  }
}

function pictureIn(instance: ImageInstance, bytes: Uint8Array<ArrayBuffer>): DownloadedFile {
  const mime = sniffMime(bytes);
  if (mime) return { type: "image", bytes, mime };
  return noImage(instance, "the file it made isn't an image Velmora can show");
}

const isBusy = ({ status }: Response) => status === 429 || status >= 500;

/** Never tried again as a whole: the picture would be made, and paid, a second time. */
async function downloadFailure(instance: ImageInstance, response: Response): Promise<ImageFinish> {
  const { status } = response;
  const body = await response.text();
  const detail = redact(mistralErrorMessage(body), instance);
  const { code } = classifyError(instance, status, kindOf(body), detail);
  const reason = detail ? `: ${detail}` : ".";
  const message = `${instance.name} made the image, but downloading it failed (${status})${reason}`;
  return failure({ code, message, retryable: false });
}

async function conversationFailure(
  instance: ImageInstance,
  response: Response,
): Promise<ImageFinish> {
  const { status, statusText } = response;
  const body = await response.text();
  const message = mistralErrorMessage(body) || statusText;
  if (REFUSAL_STATUSES.includes(status) && soundsRefused(message))
    return refusal(instance, message);
  return failure(classifyError(instance, status, kindOf(body), message));
}

function kindOf(body: string): string {
  const { type, error } = rec(parseJson(body));
  return str(type) ?? str(rec(error).type) ?? "";
}
