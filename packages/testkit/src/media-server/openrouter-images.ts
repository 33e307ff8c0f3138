/*
 * Serves pictures over two routes, one made for pictures and one for chats, each with its own list
 * of models. After the key, both send their request through the same checks and then take from one
 * shared queue of scripted answers. When that is empty, the first route returns base64 data or a
 * stream, and the second a chat message with the picture attached.
 */
import { madePng } from "./made-png.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";
import { type ScriptedAnswer, ScriptedAnswers, unknownField } from "./scripted-answers.ts";

export interface OpenRouterImagesOptions {
  readonly apiKey?: string;
  /** The records of the models that the route for pictures serves. */
  readonly models?: readonly ModelRecord[];
  /** Those of models that make pictures in a chat. */
  readonly chatModels?: readonly ModelRecord[];
  readonly answers?: readonly ScriptedAnswer[];
}

/**
 * Records are listed just as they were given, and id is the one property that is read from them.
 */
type ModelRecord = Readonly<Record<string, unknown>>;

const IMAGE_FIELDS =
  "model prompt n aspect_ratio resolution seed background output_format input_references stream";
const CHAT_FIELDS = "model messages modalities image_config stream";

/** OpenRouter, which serves some models by a route for pictures and others only by chats. */
export class OpenRouterImages implements MediaService {
  readonly #apiKey: string;
  readonly #models: readonly ModelRecord[];
  readonly #chatModels: readonly ModelRecord[];
  /**
   * Both routes take from this queue, so a script follows the order of the requests whichever
   * route they use.
   */
  readonly #answers: ScriptedAnswers;

  constructor({
    apiKey = "right-key",
    models = [{ id: "painter" }],
    chatModels = [],
    answers,
  }: OpenRouterImagesOptions = {}) {
    this.#apiKey = apiKey;
    this.#models = models;
    // This list is empty by default, so chats are refused for any model until some are given.
    this.#chatModels = chatModels;
    this.#answers = new ScriptedAnswers(answers);
  }

  answer({ method, url, headers, json = {} }: LoggedMediaRequest): Response {
    if (headers.get("authorization") !== `Bearer ${this.#apiKey}`) {
      return failed(401, "No auth credentials found");
    }
    // The query is part of the match. The list of chat models answers only to exactly
    // "?output_modalities=image", and a query added to another route leads to the 404.
    switch (`${method} ${url.pathname}${url.search}`) {
      case "GET /api/v1/images/models":
        return Response.json({ data: this.#models });
      case "GET /api/v1/models?output_modalities=image":
        return Response.json({ data: this.#chatModels });
      case "POST /api/v1/images":
        // #job gives undefined when nothing stands in the way and the script is used up, and only
        // then is the picture made.
        return this.#job(json, this.#models, IMAGE_FIELDS) ?? picture(json);
      case "POST /api/v1/chat/completions":
        return this.#job(json, this.#chatModels, CHAT_FIELDS) ?? chatWithPicture();
      default:
        return failed(404, "Not Found");
    }
  }

  #job(
    json: Readonly<Record<string, unknown>>,
    models: readonly ModelRecord[],
    fields: string,
  ): Response | undefined {
    // Model and fields are checked before the script is touched, so a refused request leaves the
    // next scripted answer for the one after it.
    if (!models.some(({ id }) => id === json.model)) {
      return failed(400, `${json.model} is not a valid model ID`);
    }
    const unknown = unknownField(Object.keys(json), fields);
    return unknown ? failed(400, `Unrecognized key: "${unknown}"`) : this.#answers.next();
  }
}

const usage = { input_tokens: 12, output_tokens: 1290, cost: 0.039 };

function picture({ n = 1, stream }: Readonly<Record<string, unknown>>): Response {
  const b64_json = madePng(8, 8).toString("base64");
  // A stream carries one picture whatever n says. Without a stream, n of 3 gives the same picture
  // three times.
  if (!stream) {
    return Response.json({ data: Array.from({ length: Number(n) }, () => ({ b64_json })), usage });
  }
  const events = [
    { type: "image_generation.partial_image", b64_json },
    { type: "image_generation.completed", b64_json, usage },
  ];
  // These events have no "event:" line, so a reader has to tell them apart by the type inside the
  // data.
  const lines = events.map((event) => `data: ${JSON.stringify(event)}\n\n`);
  // The line that begins with a colon is a comment in an event stream, which a reader has to skip.
  // The closing [DONE] is not JSON, so it must be recognised before the data is parsed.
  return new Response(`: OPENROUTER PROCESSING\n\n${lines.join("")}data: [DONE]\n\n`, {
    headers: { "content-type": "text/event-stream" },
  });
}

function chatWithPicture(): Response {
  // The picture travels as a data URL in the message's images, apart from its text content.
  const url = `data:image/png;base64,${madePng(8, 8).toString("base64")}`;
  const images = [{ type: "image_url", image_url: { url } }];
  const message = { role: "assistant", content: "Here it is.", images };
  return Response.json({ choices: [{ finish_reason: "stop", message }], usage: { cost: 0.02 } });
}

function failed(status: number, message: string): Response {
  return Response.json({ error: { message, code: status } }, { status });
}
