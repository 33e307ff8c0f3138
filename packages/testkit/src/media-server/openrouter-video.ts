/*
 * Plays a service that makes a clip as a job which the caller has to ask after. Creating a job
 * returns an address to poll, polling returns the scripted looks and then a finished state with
 * the clip's address, and that address returns the bytes. All three steps demand the key. There is
 * a single fixed job, and its polling does not depend on one having been created.
 */
import { type JobOptions, JobScript } from "./job-script.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";
import { unknownField } from "./scripted-answers.ts";

export interface OpenRouterVideoOptions extends JobOptions {
  readonly models?: readonly object[];
  /** The file that comes of each job. */
  readonly clip?: Uint8Array<ArrayBuffer>;
}

const FILMER = {
  id: "maker/film",
  name: "Film",
  supported_durations: [8, 4],
  supported_aspect_ratios: ["16:9", "9:16"],
  supported_resolutions: ["720p", "480p"],
  supported_frame_images: ["first_frame", "last_frame"],
  generate_audio: true,
  seed: true,
};
/**
 * Only the names of the fields are checked against this list. Their values, and whether the model
 * is a listed one, are not.
 */
const FIELDS = "model prompt duration resolution aspect_ratio generate_audio seed frame_images";

/** OpenRouter's API for clips, which hands them out only with the key. */
export class OpenRouterVideo implements MediaService {
  readonly #script: JobScript;
  readonly #models: readonly object[];
  readonly #clip: Uint8Array<ArrayBuffer>;

  constructor(options: OpenRouterVideoOptions = {}) {
    // Wrapping the Buffer copies its bytes into an array with an ArrayBuffer of its own, as the
    // type of the clip asks.
    const { models = [FILMER], clip = new Uint8Array(Buffer.from("a clip")) } = options;
    this.#script = new JobScript(options);
    this.#models = models;
    this.#clip = clip;
  }

  answer({ method, url, headers, json = {} }: LoggedMediaRequest): Response {
    const { apiKey, answers, looks } = this.#script;
    if (headers.get("authorization") !== `Bearer ${apiKey}`) return failed(401, "User not found.");
    // This is a path without an origin. The polling address is sent in this form, while the
    // address of the clip is a full one.
    const job = "/api/v1/videos/job-1";
    // The query is left out of the match, which is why the "?index=0" on the clip's address still
    // reaches the content route.
    switch (`${method} ${url.pathname}`) {
      case "GET /api/v1/videos/models":
        return Response.json({ data: this.#models });
      case "POST /api/v1/videos": {
        // An unknown field is refused before the next scripted answer is taken, so the script
        // stays in step with the accepted jobs.
        const unknown = unknownField(Object.keys(json), FIELDS);
        if (unknown) return failed(400, `Unrecognized key: "${unknown}"`);
        return answers.next() ?? Response.json({ id: "job-1", polling_url: job }, { status: 202 });
      }
      case "GET /api/v1/videos/job-1": {
        const unsigned_urls = [`${url.origin}${job}/content?index=0`];
        const done = { status: "completed", unsigned_urls, usage: { cost: 0.4 } };
        // Scripted looks come first, for example two that are still pending, and each later poll
        // finds the job completed.
        return looks.next() ?? Response.json(done);
      }
      case "GET /api/v1/videos/job-1/content":
        return new Response(this.#clip, { headers: { "content-type": "video/mp4" } });
      default:
        return failed(404, "Not Found");
    }
  }
}

const failed = (code: number, message: string) =>
  Response.json({ error: { code, message } }, { status: code });
