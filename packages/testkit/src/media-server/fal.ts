/*
 * Answers as fal does, both for the search of its models and for its queue of jobs. The key is
 * checked first; then a search is answered from the list of models, while other paths are split
 * into a model id and a request part. Submitting hands out the addresses for status, result and
 * cancelling, which the client then follows. There is a single request id, 1, so jobs share one
 * list of scripted looks and one result.
 */
import { type JobOptions, JobScript } from "./job-script.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";
import { unknownField } from "./scripted-answers.ts";

export interface FalModel {
  readonly id: string;
  readonly category: string;
  readonly name?: string;
  /** The properties of its input, in JSON Schema. */
  readonly input: Readonly<Record<string, object>>;
  readonly required?: readonly string[];
}

export interface FalOptions extends JobOptions {
  readonly models?: readonly FalModel[];
  /** What comes of each job. */
  readonly result?: object;
}

const PAINTER: FalModel = {
  id: "fal-ai/flux/schnell",
  category: "text-to-image",
  name: "FLUX.1 [schnell]",
  input: {
    ...{ prompt: {}, image_size: {}, aspect_ratio: {}, num_images: {}, seed: {} },
    ...{ negative_prompt: {}, num_inference_steps: {}, guidance_scale: {}, output_format: {} },
  },
};

const RESULT = {
  images: [{ url: "https://v3.fal.media/1.png", content_type: "image/png" }],
  video: { url: "https://v3.fal.media/1.mp4", content_type: "video/mp4" },
  has_nsfw_concepts: [false],
  seed: 7,
  prompt: "A lighthouse",
};

/** fal: the search of its models, and the queue in which they work. */
export class Fal implements MediaService {
  readonly #script: JobScript;
  readonly #models: readonly FalModel[];
  readonly #result: object;
  stopped = 0;

  constructor({ models = [PAINTER], result = RESULT, ...script }: FalOptions = {}) {
    this.#script = new JobScript(script);
    this.#models = models;
    this.#result = result;
  }

  answer({ method, url, headers, json = {} }: LoggedMediaRequest): Response {
    const { apiKey, answers, looks } = this.#script;
    if (headers.get("authorization") !== `Key ${apiKey}`) {
      return failed(401, "Cannot access application: invalid key.");
    }
    if (method === "GET" && url.pathname === "/v1/models") return this.#found(url.searchParams);
    // For /fal-ai/flux/schnell/requests/1/status the id is fal-ai/flux/schnell and the action
    // /status. The lazy match keeps the request part out of the id, which may itself hold slashes.
    const [, id, action] = /^\/(.+?)(?:\/requests\/1(\/\w+)?)?$/.exec(url.pathname) ?? [];
    const model = this.#models.find((one) => one.id === id);
    if (!model) return failed(404, `Application '${id}' not found`);
    const job = `${url.origin}/${id}/requests/1`;
    // The leading slash and the id are cut off, so a submission to the bare model path leaves
    // nothing and matches the case that ends in a space.
    switch (`${method} ${url.pathname.slice(model.id.length + 1)}`) {
      case "POST ": {
        // Checked before a scripted answer is taken, so a refused body uses none up.
        const unknown = unknownField(Object.keys(json), Object.keys(model.input).join(" "));
        if (unknown) return failed(422, [{ loc: ["body", unknown], msg: `Unknown ${unknown}` }]);
        const urls = { status_url: `${job}/status`, cancel_url: `${job}/cancel` };
        return answers.next() ?? Response.json({ request_id: "1", response_url: job, ...urls });
      }
      case "GET /requests/1/status":
        return looks.next() ?? Response.json({ status: "COMPLETED" });
      case "GET /requests/1":
        return Response.json(this.#result);
      case "PUT /requests/1/cancel":
        // Counts requests to cancel, not jobs, and has no effect on what the status route says.
        this.stopped += 1;
        return Response.json({ status: "CANCELLATION_REQUESTED" }, { status: 202 });
      default:
        return failed(405, `Method Not Allowed: ${method} ${action}`);
    }
  }

  #found(query: URLSearchParams): Response {
    const ids = query.getAll("endpoint_id");
    // Ids, when given, win over the category, which is then not looked at.
    const found = this.#models.filter(({ id, category }) =>
      ids.length > 0 ? ids.includes(id) : category === query.get("category"),
    );
    const models = found.slice(0, Number(query.get("limit") ?? 50)).map((model) => ({
      endpoint_id: model.id,
      metadata: { display_name: model.name, category: model.category, status: "active" },
      ...(query.get("expand") === "openapi-3.0" && { openapi: openApi(model) }),
    }));
    return Response.json({ models, has_more: false });
  }
}

function openApi({ id, input, required = [] }: FalModel): object {
  // The input's fields stand behind a reference, so a reader has to follow it into components to
  // find them.
  const schema = { $ref: "#/components/schemas/Input" };
  const post = { requestBody: { content: { "application/json": { schema } } } };
  return {
    openapi: "3.0.4",
    paths: { [`/${id}/requests/{request_id}`]: { get: {} }, [`/${id}`]: { post } },
    components: { schemas: { Input: { type: "object", properties: input, required } } },
  };
}

const failed = (status: number, detail: unknown) => Response.json({ detail }, { status });
