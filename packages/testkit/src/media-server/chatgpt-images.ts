/*
 * Makes pictures in two ways: through the images routes, which answer with plain JSON, and through
 * the responses route, which streams events. Both draw on one list of scripted answers first.
 * After that, the images routes give a fixed picture, and the responses route plays the next
 * scripted reply or the standard one.
 */
import { madePng } from "./made-png.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";
import { type ScriptedAnswer, ScriptedAnswers } from "./scripted-answers.ts";

export interface ChatGptImagesOptions {
  /** The only token that it takes. */
  readonly token?: string;
  /** Without it, only models with a tool make pictures. */
  readonly hasImagesRoute?: boolean;
  readonly models?: readonly object[];
  readonly answers?: readonly ScriptedAnswer[];
  /** The events of each reply, in order; afterwards those of one with a picture. */
  readonly replies?: readonly (readonly object[])[];
}

/**
 * Made once when the module loads; every picture that isn't scripted is this one.
 */
const PICTURE = madePng(8, 8).toString("base64");
const CALL = "response.image_generation_call";

/**
 * The picture comes twice, first as a partial image and then in the finished item, under different
 * field names.
 */
const REPLY = [
  { type: `${CALL}.in_progress` },
  { type: `${CALL}.partial_image`, partial_image_b64: PICTURE },
  {
    type: "response.output_item.done",
    item: { type: "image_generation_call", result: PICTURE, revised_prompt: "A tall lighthouse" },
  },
  { type: "response.completed", response: {} },
];

/** The service of the ChatGPT plans, as far as it makes pictures. */
export class ChatGptImages implements MediaService {
  readonly #token: string;
  readonly #hasImagesRoute: boolean;
  readonly #models: readonly object[];
  readonly #answers: ScriptedAnswers;
  readonly #replies: (readonly object[])[];

  constructor(options: ChatGptImagesOptions = {}) {
    const {
      token = "right-key",
      hasImagesRoute = true,
      models = [],
      answers,
      replies = [],
    } = options;
    this.#token = token;
    this.#hasImagesRoute = hasImagesRoute;
    this.#models = models;
    this.#answers = new ScriptedAnswers(answers);
    // A copy, because each reply is shifted off as it is used and the caller's list must stay
    // whole.
    this.#replies = [...replies];
  }

  answer({ method, url, headers, json = {} }: LoggedMediaRequest): Response {
    if (headers.get("authorization") !== `Bearer ${this.#token}`)
      return failed(401, "Unauthorized");
    const route = `${method} ${url.pathname.replace("/backend-api/codex", "")}`;
    // Without client_version the request falls through to the 404 below.
    if (route === "GET /models" && url.searchParams.has("client_version")) {
      return Response.json({ models: this.#models });
    }
    const isImagesRoute = /^POST \/images\/(?:generations|edits)$/.test(route);
    if (isImagesRoute && !this.#hasImagesRoute) return failed(405, "Method Not Allowed");
    if (!isImagesRoute && route !== "POST /responses") return failed(404, "Not Found");
    // A scripted answer comes before the checks of the body, so it is given even for a body that
    // would be refused. Requests with a wrong token or route don't use one up.
    const scripted = this.#answers.next();
    if (scripted) return scripted;
    if (isImagesRoute) {
      const isEdit = route.endsWith("edits");
      // "in" binds tighter than "!==", so this compares isEdit with whether the body has images.
      // Edits must have the field, and generations must not.
      if (isEdit !== "images" in json) return failed(400, "images: only for edits");
      return Response.json({ data: [{ b64_json: PICTURE }] });
    }
    // Both must be set outright; a body that leaves either out is refused.
    if (json.store !== false || json.stream !== true)
      return failed(400, "Store must be set to false");
    const events = this.#replies.shift() ?? REPLY;
    // The blank line after the data ends each server-sent event.
    const lines = events.map((event) => `data: ${JSON.stringify(event)}\n\n`);
    return new Response(lines.join(""), { headers: { "content-type": "text/event-stream" } });
  }
}

const failed = (status: number, detail: string) => Response.json({ detail }, { status });
