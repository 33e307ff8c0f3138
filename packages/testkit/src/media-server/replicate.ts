/*
 * Plays a service that runs models as predictions, and also lets a caller look up models and
 * collections. A new prediction is checked against the model it names, then answered with
 * addresses to poll and to cancel it. Polling goes through the scripted looks and ends with the
 * set output. There is one prediction with a fixed id, and cancelling adds to a counter without
 * changing what later polls say.
 */
import { type JobOptions, JobScript } from "./job-script.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";
import { unknownField } from "./scripted-answers.ts";

export interface ReplicateModel {
  readonly owner: string;
  readonly name: string;
  readonly description?: string;
  /** The collections that hold it. */
  readonly collections?: readonly string[];
  /** Made by one of the service's users: it runs only by the id of a version. */
  readonly byCommunity?: true;
  /** The properties of its input, in JSON Schema. */
  readonly input: Readonly<Record<string, object>>;
}

export interface ReplicateOptions extends JobOptions {
  /**
   * These serve three purposes: looking up a model, listing a collection, and checking the input
   * of a prediction.
   */
  readonly models?: readonly ReplicateModel[];
  /** What comes of each job. */
  readonly output?: unknown;
}

const PAINTER: ReplicateModel = {
  owner: "black-forest-labs",
  name: "flux-schnell",
  collections: ["text-to-image"],
  input: { prompt: {}, aspect_ratio: {}, num_outputs: {}, seed: {}, output_format: {} },
};

/** Replicate, which answers with a prediction that goes on at its own address. */
export class Replicate implements MediaService {
  readonly #script: JobScript;
  readonly #models: readonly ReplicateModel[];
  /**
   * The default replaces only undefined, so a script can set null as the output of a job.
   */
  readonly #output: unknown;
  stopped = 0;

  constructor(options: ReplicateOptions = {}) {
    const { models = [PAINTER], output = ["https://replicate.delivery/1.png"] } = options;
    this.#script = new JobScript(options);
    this.#models = models;
    this.#output = output;
  }

  answer({ method, url, headers, json = {} }: LoggedMediaRequest): Response {
    const { apiKey, answers, looks } = this.#script;
    if (headers.get("authorization") !== `Bearer ${apiKey}`) return failed(401, "Unauthenticated");
    const route = `${method} ${url.pathname}`;
    const job = `${url.origin}/v1/predictions/1`;
    switch (route) {
      case "GET /v1/account":
        return Response.json({ type: "user", username: "ada" });
      case "POST /v1/predictions": {
        // A missing version becomes the text "undefined", which names no model and is refused.
        // Object turns a missing input into an empty object, so that its keys can be listed.
        const complaint = this.#complaint(String(json.version), Object(json.input));
        if (complaint) return failed(422, complaint);
        const urls = { get: job, cancel: `${job}/cancel` };
        // The complaint has returned by now, so only accepted predictions use up scripted answers.
        return answers.next() ?? Response.json({ id: "1", status: "starting", urls });
      }
      case "GET /v1/predictions/1":
        return looks.next() ?? Response.json({ status: "succeeded", output: this.#output });
      case "POST /v1/predictions/1/cancel":
        // Tests can read from this how often a caller cancelled. Every such request counts, even
        // for a job that has already succeeded.
        this.stopped += 1;
        return Response.json({ status: "canceled" });
    }
    // The routes of the switch have returned before this. The name may contain a slash, as
    // "owner/name" does, and without a match list stays undefined and the answer is a 404.
    const [, list, name = ""] = /^GET \/v1\/(collections|models)\/(.+)$/.exec(route) ?? [];
    if (list === "collections") {
      // A collection that no model names gives an empty list and not a 404.
      const models = this.#models.filter(({ collections = [] }) => collections.includes(name));
      return Response.json({ slug: name, models });
    }
    const model = list && this.#find(name);
    return model
      ? Response.json(described(model))
      : failed(404, "The requested resource could not be found.");
  }

  #find(id: string): ReplicateModel | undefined {
    return this.#models.find(({ owner, name }) => id === `${owner}/${name}`);
  }

  #complaint(version: string, input: object): string | undefined {
    // "ada/film:abc" splits into the id "ada/film" and the version "abc". With "ada/film" alone
    // the version is undefined, which a model by the community refuses and another accepts.
    const [id = "", versionId] = version.split(":");
    const model = this.#find(id);
    if (!model || (model.byCommunity && !versionId)) return "Invalid version or not permitted";
    // The allowed names are the keys of the model's own input, joined with spaces because
    // unknownField splits them there.
    const unknown = unknownField(Object.keys(input), Object.keys(model.input).join(" "));
    return unknown && `Input validation failed: ${unknown} is not allowed`;
  }
}

function described({ owner, name, description, input, byCommunity }: ReplicateModel): object {
  // Callers find the input's properties under latest_version, openapi_schema, components, schemas
  // and Input, so this nesting has to stay.
  const schemas = { Input: { type: "object", properties: input } };
  return {
    ...{ owner, name, description, is_official: !byCommunity },
    latest_version: { id: "v1", openapi_schema: { components: { schemas } } },
  };
}

const failed = (status: number, detail: string) => Response.json({ status, detail }, { status });
