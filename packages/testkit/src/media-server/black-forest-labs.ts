/*
 * Plays a service of jobs in two steps: a POST to a model's route takes the job and names an
 * address, and a GET there tells how the job gets on. Each step has its own script, so a test can
 * let the taking succeed and the looks fail. The key is checked before either.
 */
import { type JobOptions, JobScript } from "./job-script.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";
import { unknownField } from "./scripted-answers.ts";

const FLUX_2 = "prompt width height seed output_format input_image input_image_2 input_image_3";

/**
 * The fields that each model takes, by the last part of its route. A model that isn't here gets a
 * 404.
 */
const FIELDS: Readonly<Record<string, string>> = {
  "flux-3-image": "prompt aspect_ratio resolution images",
  "flux-2-pro": FLUX_2,
  "flux-2-flex": `${FLUX_2} steps guidance`,
  "flux-3-video": "mode prompt duration resolution aspect_ratio generate_audio keyframes",
};

/** Black Forest Labs, whose jobs cost credits. */
export class BlackForestLabs implements MediaService {
  readonly #script: JobScript;

  constructor(options: JobOptions = {}) {
    this.#script = new JobScript(options);
  }

  answer({ method, url, headers, json = {} }: LoggedMediaRequest): Response {
    const { apiKey, answers, looks } = this.#script;
    if (headers.get("x-key") !== apiKey) return failed(403, "Not authenticated");
    if (method === "GET" && url.pathname === "/v1/get_result") {
      const result = { sample: "https://delivery.bfl.ai/1", seed: 7, prompt: "A lighthouse" };
      // When the scripted looks have run out, the job is ready.
      return looks.next() ?? Response.json({ id: "1", status: "Ready", result });
    }
    const known = FIELDS[url.pathname.replace("/v1/", "")];
    if (method !== "POST" || !known) return failed(404, "Not Found");
    const unknown = unknownField(Object.keys(json), known);
    if (unknown) return failed(422, [{ loc: ["body", unknown], msg: `Unknown ${unknown}` }]);
    // The address keeps the origin of the request, so the client comes back to the same server.
    // The id is the same for every job, so all jobs draw on the same looks.
    const polling_url = `${url.origin}/v1/get_result?id=1`;
    return answers.next() ?? Response.json({ id: "1", polling_url, cost: 4 });
  }
}

const failed = (status: number, detail: unknown) => Response.json({ detail }, { status });
