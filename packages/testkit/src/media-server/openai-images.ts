/*
 * Plays a service that makes pictures from a prompt or changes uploaded ones, and sends them back
 * as base64 in JSON or as a stream of events. A request passes the key, the route and the checks
 * of its fields, and an edit also has its files checked. Only then is the next scripted job taken,
 * which can delay the answer, fail it, or change the number of pictures. The queue of jobs and the
 * count of callers that hung up are the state that lasts between requests.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { madePng } from "./made-png.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";

export interface OpenAiImagesOptions {
  /** Models that begin with "gpt-image" take and refuse other fields than the rest. */
  readonly models?: readonly string[];
  /** The only key that it takes. */
  readonly apiKey?: string;
  /** What comes of each job, in order; afterwards, and where there is nothing, a picture. */
  readonly jobs?: readonly ScriptedJob[];
}

export interface ScriptedJob {
  /**
   * The wait comes before the status is looked at, so a job with both waits first and then fails.
   */
  readonly waitMs?: number;
  readonly status?: number;
  readonly message?: string;
  /** So many pictures instead of those that were asked for. */
  readonly images?: number;
  readonly revisedPrompt?: string;
}

/**
 * These names are joined with further ones below. A name that is in one set and not in the other
 * is what tells the two kinds of models apart: "response_format" passes for the others, but is an
 * unknown parameter for "gpt-image-1".
 */
const GPT_FIELDS = "background model moderation n output_compression output_format partial_images";
const FIELDS = {
  gpt: new Set(`${GPT_FIELDS} prompt quality size stream user image image[] mask`.split(" ")),
  others: new Set("model n prompt response_format size user image mask seed".split(" ")),
};

/** OpenAI's API for pictures: lists models, makes pictures, and changes them. */
export class OpenAiImages implements MediaService {
  readonly #models: readonly string[];
  /**
   * Without a key the check is skipped, and requests pass with whatever authorization they carry.
   */
  readonly #apiKey: string | undefined;
  readonly #jobs: ScriptedJob[];
  /** Jobs whose caller hung up before they were done. */
  stopped = 0;

  constructor({ models = ["gpt-image-1"], apiKey, jobs = [] }: OpenAiImagesOptions = {}) {
    this.#models = models;
    this.#apiKey = apiKey;
    // Jobs are shifted off this copy, so the caller's array keeps its entries.
    this.#jobs = [...jobs];
  }

  async answer(request: LoggedMediaRequest): Promise<Response> {
    const { method, url, headers } = request;
    if (this.#apiKey && headers.get("authorization") !== `Bearer ${this.#apiKey}`) {
      return failed(401, "Incorrect API key provided.", "invalid_request_error");
    }
    if (method === "GET" && url.pathname === "/v1/models") {
      const data = this.#models.map((id) => ({ id, object: "model" }));
      return Response.json({ object: "list", data });
    }
    // On another path exec gives null, and the empty array then leaves action undefined, which
    // leads to the 404 below.
    const [, action] = /^\/v1\/images\/(generations|edits)$/.exec(url.pathname) ?? [];
    if (method !== "POST" || !action) return failed(404, `Invalid URL (${method} ${url.pathname})`);
    // A form with several entries of one name keeps just the last of them here. That is enough to
    // check names and values, while the files of an edit are read from the form itself.
    const fields = request.json ?? Object.fromEntries(request.form ?? []);
    const complaint =
      this.#complaint(fields) ?? (action === "edits" && (await editComplaint(request)));
    // A complaint returns before #make, so a refused request uses up no job.
    return complaint ? failed(400, complaint) : this.#make(fields, request.signal);
  }

  #complaint(fields: Readonly<Record<string, unknown>>): string | undefined {
    const { model, prompt, size = "auto" } = fields;
    if (!prompt) return "Missing required parameter: 'prompt'.";
    // The model has to be known before its name can choose the set of allowed fields.
    if (!this.#models.includes(String(model))) return `Invalid value: '${model}'.`;
    const known = String(model).startsWith("gpt-image") ? FIELDS.gpt : FIELDS.others;
    const unknown = Object.keys(fields).find((name) => !known.has(name));
    if (unknown) return `Unknown parameter: '${unknown}'.`;
    return /^(?:auto|\d+x\d+)$/.test(String(size)) ? undefined : `Invalid size '${size}'.`;
  }

  async #make(fields: Readonly<Record<string, unknown>>, signal: AbortSignal): Promise<Response> {
    const job = this.#jobs.shift() ?? {};
    if (job.waitMs) {
      // The sleep rejects when the caller's signal aborts. The catch counts that and lets the
      // method run on to its end, so a hang-up raises no error here. A job without waitMs is never
      // counted.
      await sleep(job.waitMs, undefined, { signal }).catch(() => {
        this.stopped += 1;
      });
    }
    if (job.status) return failed(job.status, job.message ?? "");
    // A size of "512x256" gives a width of 512 and a height of 256, and a missing size gives 1024
    // for both.
    const [width = 1024, height = 1024] = String(fields.size ?? "1024x1024")
      .split("x")
      .map(Number);
    // Because of the ??, a scripted 0 counts and gives an empty list. The conversion is needed for
    // forms, where n arrives as text.
    const count = job.images ?? Number(fields.n ?? 1);
    // The index goes into the last argument, so the pictures of one answer are made from different
    // values: [0, 80, 40], then [1, 80, 40].
    const pictures = Array.from({ length: count }, (_, at) =>
      madePng(width, height, [at, 80, 40]).toString("base64"),
    );
    const usage = { input_tokens: 50, output_tokens: 1000, total_tokens: 1050 };
    // JSON carries true and a form carries "true", and the conversion to text accepts both. A
    // revised prompt is not part of the stream.
    if (String(fields.stream) === "true") return streamed(pictures, usage);
    const revised = job.revisedPrompt ? { revised_prompt: job.revisedPrompt } : {};
    return Response.json({
      created: 0,
      data: pictures.map((b64_json) => ({ b64_json, ...revised })),
      usage,
    });
  }
}

/** A mask only fits the picture that it was drawn for, and marks by its transparency. */
async function editComplaint({ form }: LoggedMediaRequest): Promise<string | undefined> {
  // The mask has to be named last, because it is found below as the last of the files.
  const files = ["image", "image[]", "mask"].flatMap((name) => form?.getAll(name) ?? []);
  const [image, ...others] = await Promise.all(
    files.map(async (file) => (file instanceof File ? file.arrayBuffer() : undefined)),
  );
  if (!image) return "Missing required parameter: 'image'.";
  // Without the test for a mask, the last of several pictures would be taken for one. Where there
  // is no mask, the bytes of the pictures are not looked into.
  const mask = form?.has("mask") && others.at(-1);
  if (!mask) return undefined;
  const [drawn, marked] = [new DataView(image), new DataView(mask)];
  // In a PNG the width is stored at byte 16 and the height at byte 20, both as big-endian numbers
  // of four bytes, which is how getUint32 reads by default.
  const isAsLarge = [16, 20].every((at) => drawn.getUint32(at) === marked.getUint32(at));
  // Byte 25 of a PNG is its colour type, and 6 means colour with an alpha channel. This is
  // reported before a wrong size when both are amiss.
  const hasAlpha = marked.getUint8(25) === 6;
  if (!hasAlpha) return "Invalid mask image format - mask image must have an alpha channel.";
  return isAsLarge ? undefined : "Invalid mask image format - mask size does not match image size.";
}

function streamed(pictures: readonly string[], usage: object): Response {
  const events = pictures.flatMap((b64_json) => [
    { type: "image_generation.partial_image", b64_json, partial_image_index: 0 },
    { type: "image_generation.completed", b64_json, usage },
  ]);
  // The blank line ends each event. Two pictures give four events: partial and completed for the
  // first, then the same for the second.
  const lines = events.map((event) => `event: ${event.type}\ndata: ${JSON.stringify(event)}\n\n`);
  return new Response(lines.join(""), { headers: { "content-type": "text/event-stream" } });
}

function failed(status: number, message: string, type = "invalid_request_error"): Response {
  return Response.json({ error: { message, type, param: null, code: null } }, { status });
}
