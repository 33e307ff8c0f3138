/*
 * Plays Google's API for making pictures and clips, checking the key before it chooses a route. A
 * picture comes back inside the answer itself, whereas a clip comes as the address of a file,
 * whose state can be asked for and whose content is then downloaded. Both kinds of request are
 * first checked for unknown fields and then draw on the same list of scripted answers, in the
 * order in which they arrive.
 */
import { madePng } from "./made-png.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";
import { type ScriptedAnswer, ScriptedAnswers, unknownField } from "./scripted-answers.ts";

export interface GeminiOptions {
  readonly apiKey?: string;
  /** The records of its models, in pages. */
  readonly pages?: readonly (readonly object[])[];
  readonly answers?: readonly ScriptedAnswer[];
  /** What a clip's file is at each look; afterwards ready. */
  readonly fileStates?: readonly string[];
}

/**
 * Tested apart from the switch because the model's name varies. Before /models it takes /v1,
 * /v1beta or /v1/publishers/google.
 */
const IMAGE_ROUTE = /^POST \/v1(?:beta|\/publishers\/google)?\/models\/[\w.-]+:generateContent$/;
const VIDEO_FIELDS = "model input store response_format generation_config";

/** Google's API for pictures and clips. */
export class Gemini implements MediaService {
  readonly #apiKey: string;
  readonly #pages: readonly (readonly object[])[];
  readonly #answers: ScriptedAnswers;
  readonly #fileStates: string[];

  constructor(options: GeminiOptions = {}) {
    const { apiKey = "right-key", pages = [[]], answers, fileStates = [] } = options;
    this.#apiKey = apiKey;
    this.#pages = pages;
    this.#answers = new ScriptedAnswers(answers);
    this.#fileStates = [...fileStates];
  }

  answer({ method, url, headers, json = {} }: LoggedMediaRequest): Response {
    if (headers.get("x-goog-api-key") !== this.#apiKey) {
      return failed(403, "PERMISSION_DENIED", "The caller does not have permission");
    }
    const route = `${method} ${url.pathname}`;
    if (IMAGE_ROUTE.test(route)) {
      const refused = complaint(json, "contents generationConfig") ?? tooOld(url, json);
      return refused ?? this.#answers.next() ?? picture();
    }
    switch (route) {
      case "GET /v1beta/models":
        return this.#models(Number(url.searchParams.get("pageToken") ?? 0));
      case "POST /v1beta/interactions":
        return complaint(json, VIDEO_FIELDS) ?? this.#answers.next() ?? clip();
      case "GET /v1beta/files/clip-1":
        return Response.json({ name: "files/clip-1", state: this.#fileStates.shift() ?? "ACTIVE" });
      case "GET /v1beta/files/clip-1:download":
        return new Response("a clip");
      default:
        return failed(404, "NOT_FOUND", "Requested entity was not found.");
    }
  }

  #models(page: number): Response {
    // Page tokens are indexes into the pages: with two pages, the first answer carries the token 1
    // and the second none, which ends the listing.
    const next = page + 1 < this.#pages.length ? { nextPageToken: String(page + 1) } : {};
    return Response.json({ models: this.#pages[page], ...next });
  }
}

function picture(): Response {
  const data = madePng(8, 8).toString("base64");
  const inlineData = { mimeType: "image/png", data };
  // The same picture comes twice, first marked as a thought, so a client that doesn't pass over
  // thoughts ends up with two.
  const parts = [{ thought: true, inlineData }, { inlineData }];
  return Response.json({ candidates: [{ content: { parts }, finishReason: "STOP" }] });
}

function clip(): Response {
  // The host isn't this server's, but the path is one that answer serves, so a client has to ask
  // its own base address for it to get the clip.
  const uri = "https://elsewhere.test/v1beta/files/clip-1:download?alt=media";
  const content = [{ type: "video", mime_type: "video/mp4", uri }];
  return Response.json({ status: "completed", steps: [{ type: "model_output", content }] });
}

/** The plain first version makes texts alone. */
function tooOld({ pathname }: URL, { generationConfig }: LoggedMediaRequest["json"] & object) {
  // Paths under /v1/publishers/google don't begin this way and so aren't held to the short list. A
  // missing generationConfig becomes an empty object and passes; one with imageConfig is refused
  // here, but not under /v1beta.
  if (!pathname.startsWith("/v1/models/")) return undefined;
  return complaint(Object(generationConfig), "temperature maxOutputTokens");
}

function complaint(json: object, known: string): Response | undefined {
  const unknown = unknownField(Object.keys(json), known);
  const message = `Invalid JSON payload received. Unknown name "${unknown}"`;
  return unknown ? failed(400, "INVALID_ARGUMENT", message) : undefined;
}

function failed(code: number, status: string, message: string): Response {
  return Response.json({ error: { code, message, status } }, { status: code });
}
