/*
 * Lists fal's models and shapes their job inputs from the schemas that its model search sends
 * along. The medium supplies what differs between clips and sounds: the categories, how a schema
 * is read, and the capabilities and body made from it. Each schema read is kept by model id, so a
 * listing also prepares later jobs. A job for a model not yet read looks it up first.
 */
import type {
  ImageAdapterDeps,
  ImageInstance,
  ImageRequest,
  ListedMediaModel,
} from "../media-adapter.ts";
import { listedModel } from "../requests/service-answers.ts";
import { type FoundFalModel, searchFal } from "./fal-search.ts";
import { type SchemaMedium, sourceOf } from "./schema-medium.ts";

/**
 * Typed ids past this count aren't looked up, and are listed only if a category search finds them.
 */
const MOST_TYPED = 50;
const MOST_OF_CATEGORY = "20";

/** fal's models for clips, or those for sounds. */
export class FalSchemaModels<Schema> {
  readonly #instance: ImageInstance;
  readonly #deps: ImageAdapterDeps;
  readonly #medium: SchemaMedium<Schema>;
  /** By the models' ids. */
  readonly #schemas = new Map<string, Schema>();

  constructor(instance: ImageInstance, deps: ImageAdapterDeps, medium: SchemaMedium<Schema>) {
    this.#instance = instance;
    this.#deps = deps;
    this.#medium = medium;
  }

  async list(signal?: AbortSignal): Promise<ListedMediaModel[]> {
    const { categories, empty, capabilities } = this.#medium;
    const typed = this.#instance.models.slice(0, MOST_TYPED);
    // Without typed ids there is no lookup, since a query that names none wouldn't be narrowed to
    // the typed models.
    const known = typed.length > 0 ? await this.#described(typed, signal) : [];
    const knownIds = new Set(known.map(({ modelId }) => modelId));
    // Typed models that weren't found, or whose schema couldn't be read, are still listed, with
    // the capabilities of the empty schema.
    const unknown = typed
      .filter((id) => !knownIds.has(id))
      .map((id) => listedModel(this.#instance, id, capabilities(empty, { id }), "default"));
    const found = await Promise.all(
      categories.map((category) =>
        this.#search(
          [
            ["category", category],
            ["status", "active"],
            ["limit", MOST_OF_CATEGORY],
          ],
          signal,
        ),
      ),
    );
    // A typed model found by category too would otherwise be listed twice.
    const others = found.flat().filter(({ modelId }) => !typed.includes(modelId));
    return [...known, ...unknown, ...others];
  }

  async input(request: ImageRequest): Promise<object> {
    const { model, signal } = request;
    // When this finds nothing, the empty schema shapes the body. Nothing is stored then, so the
    // next job for the model asks again.
    if (!this.#schemas.has(model)) await this.#described([model], signal);
    return this.#medium.body(this.#schemas.get(model) ?? this.#medium.empty, request);
  }

  #described(ids: readonly string[], signal?: AbortSignal): Promise<ListedMediaModel[]> {
    return this.#search(
      ids.map((id) => ["endpoint_id", id] as const),
      signal,
    );
  }

  async #search(
    query: Parameters<typeof searchFal>[2],
    signal?: AbortSignal,
  ): Promise<ListedMediaModel[]> {
    const withSchemas = [...query, ["expand", "openapi-3.0"] as const];
    const found = await searchFal(this.#instance, this.#deps, withSchemas, signal);
    return found.flatMap((model) => this.#listed(model) ?? []);
  }

  #listed(model: FoundFalModel): ListedMediaModel | undefined {
    const { id, displayName, record } = model;
    const schema = this.#medium.read(record);
    if (schema === undefined) return undefined;
    // Kept here for `input`, which reads the schema after its search has ended and makes no use of
    // the listed models.
    this.#schemas.set(id, schema);
    const capabilities = this.#medium.capabilities(schema, model);
    return listedModel(this.#instance, id, capabilities, sourceOf(this.#instance, id), {
      displayName,
    });
  }
}
