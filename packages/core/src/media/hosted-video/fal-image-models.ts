/*
 * Lists fal's picture models and builds the input of a job for one of them, both from the input
 * schemas that fal's search returns. The schemas are kept by model id for as long as the object
 * lives, so a model that was listed needs no second search when a picture is made. A model whose
 * schema is missing still works, with its name as the only guide.
 */
import type { InputFields } from "../hosted/input-schema.ts";
import type {
  ImageAdapterDeps,
  ImageInstance,
  ImageRequest,
  ListedMediaModel,
} from "../media-adapter.ts";
import { listedModel } from "../requests/service-answers.ts";
import { falImageBody, falImageCapabilities, falImageSchema } from "./fal-image-schema.ts";
import { searchFal } from "./fal-search.ts";
import { sourceOf } from "./schema-medium.ts";

const MOST_FOUND = "40";
/** Whose schemas one request may ask for. */
const MOST_DESCRIBED = 50;

/** fal's models for pictures, which name sizes in different ways. */
export class FalImageModels {
  readonly #instance: ImageInstance;
  readonly #deps: ImageAdapterDeps;
  /** By the models' ids. */
  readonly #schemas = new Map<string, InputFields>();

  constructor(instance: ImageInstance, deps: ImageAdapterDeps) {
    this.#instance = instance;
    this.#deps = deps;
  }

  async list(signal?: AbortSignal): Promise<ListedMediaModel[]> {
    const query = [["category", "text-to-image"] as const, ["status", "active"] as const];
    const search = [...query, ["limit", MOST_FOUND] as const];
    const found = await searchFal(this.#instance, this.#deps, search, signal);
    const names = new Map(found.map(({ id, displayName }) => [id, displayName]));
    // The user's own models come first and duplicates keep their first place, so the cut below
    // spares them longest. With 15 of them and 40 others found, the last 5 get no schema.
    const ids = [...new Set([...this.#instance.models, ...names.keys()])];
    await this.#readSchemas(ids.slice(0, MOST_DESCRIBED), signal);
    return ids.map((id) => {
      const capabilities = falImageCapabilities(id, this.#schemas.get(id));
      const source = sourceOf(this.#instance, id);
      // The name from the search is used only for models that the user didn't set up.
      const displayName = source === "detected" ? names.get(id) : undefined;
      const named = displayName ? { displayName } : {};
      return listedModel(this.#instance, id, capabilities, source, named);
    });
  }

  async input(request: ImageRequest): Promise<object> {
    const { model, signal } = request;
    // Covers a model that wasn't listed before, or was beyond the cut.
    if (!this.#schemas.has(model)) await this.#readSchemas([model], signal);
    return falImageBody(this.#schemas.get(model), request);
  }

  async #readSchemas(ids: readonly string[], signal?: AbortSignal): Promise<void> {
    if (ids.length === 0) return;
    const query = [
      ...ids.map((id) => ["endpoint_id", id] as const),
      ["expand", "openapi-3.0"] as const,
    ];
    for (const { id, record } of await searchFal(this.#instance, this.#deps, query, signal)) {
      const schema = falImageSchema(record);
      // An entry without a readable schema isn't remembered, so the next job for that model asks
      // again.
      if (schema) this.#schemas.set(id, schema);
    }
  }
}
