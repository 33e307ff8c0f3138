import { wavFile } from "../media-files.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";
import { unknownField } from "./scripted-answers.ts";

const FIELDS = [
  "task_type prompt lyrics audio_duration vocal_language seed use_random_seed inference_steps",
  "audio_format batch_size thinking model",
].join(" ");

export interface AceStepOptions {
  readonly models?: unknown;
  /** What it answers to a job. */
  readonly taken?: object;
  /** What it answers to each look at the job; the last one again and again. */
  readonly looks?: readonly unknown[];
}

/** A server that makes songs: takes a task, tells how it gets on, and then has a file. */
export class AceStep implements MediaService {
  readonly #options: AceStepOptions;
  #looks = 0;

  constructor(options: AceStepOptions = {}) {
    this.#options = options;
  }

  answer({ method, url, headers, json = {} }: LoggedMediaRequest): Response {
    if (headers.get("authorization") !== "Bearer right-key") {
      return Response.json({ detail: "Invalid API key" }, { status: 401 });
    }
    const {
      models,
      taken = { code: 200, data: { task_id: "t" } },
      looks = [done()],
    } = this.#options;
    switch (`${method} ${url.pathname}`) {
      case "GET /health":
        return Response.json({ data: { status: "ok" }, code: 200 });
      case "GET /v1/models":
        return models ? Response.json(models) : new Response("", { status: 404 });
      case "POST /release_task": {
        const unknown = unknownField(Object.keys(json), FIELDS);
        return unknown ? Response.json({ detail: unknown }, { status: 422 }) : Response.json(taken);
      }
      case "POST /query_result": {
        const look = looks[Math.min(this.#looks, looks.length - 1)];
        this.#looks += 1;
        return look === undefined ? new Response("", { status: 502 }) : Response.json(look);
      }
      case "GET /v1/audio":
        return new Response(new Uint8Array(wavFile(1)));
      default:
        return Response.json({ detail: "Not Found" }, { status: 404 });
    }
  }
}

/** A look at the job once its file is there. */
export function done(file = "/v1/audio?path=song.mp3"): object {
  return { code: 200, data: [{ task_id: "t", status: 1, result: JSON.stringify([{ file }]) }] };
}
