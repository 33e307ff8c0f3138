/*
 * Answers clip requests for tests as a job: one request starts it and gets an id, later ones look
 * at how it stands. The key and both queues of scripted answers come from the job script made in
 * the constructor. Starting takes from `answers` and looking takes from `looks`, so a test can
 * script the two apart.
 */
import { type JobOptions, JobScript } from "./job-script.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";
import { unknownField } from "./scripted-answers.ts";

const FIELDS = "model prompt duration resolution aspect_ratio generate_audio image";

/** xAI's API for clips. */
export class XaiVideo implements MediaService {
  readonly #script: JobScript;

  constructor(options: JobOptions = {}) {
    this.#script = new JobScript(options);
  }

  answer({ method, url, headers, json = {} }: LoggedMediaRequest): Response {
    const { apiKey, answers, looks } = this.#script;
    if (headers.get("authorization") !== `Bearer ${apiKey}`) {
      return failed(401, "Incorrect API key provided.");
    }
    switch (`${method} ${url.pathname}`) {
      case "GET /v1/models":
        return Response.json({ data: [] });
      case "POST /v1/videos/generations": {
        const unknown = unknownField(Object.keys(json), FIELDS);
        if (unknown) return failed(422, `unknown field \`${unknown}\``);
        return answers.next() ?? Response.json({ request_id: "job-1" });
      }
      case "GET /v1/videos/job-1": {
        const video = { url: "https://vidgen.x.ai/1.mp4", duration: 5, respect_moderation: true };
        const usage = { cost_in_usd_ticks: 4_000_000_000 };
        // When the script has no look to give, the job is done and its clip is there.
        return looks.next() ?? Response.json({ status: "done", video, usage });
      }
      default:
        return failed(404, "Not found.");
    }
  }
}

const failed = (status: number, error: string) =>
  Response.json({ code: "client-error", error }, { status });
