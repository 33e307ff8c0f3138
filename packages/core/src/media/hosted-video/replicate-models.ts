/*
 * Lists Replicate's models and builds the input of jobs for clips and sounds. Pictures take their
 * capabilities from a built-in table, so their list costs one request for a collection. Clips and
 * sounds are described by the schema in each model's own record, which costs a request per model.
 * Schemas read on the way are kept by id, so that a later job for such a model needs no further
 * reading. Ids typed in come first in either list, whether or not the service knows them.
 */
import { arr, rec, str } from "../../loose-values.ts";
import { mapAtMost } from "../../map-at-most.ts";
import { ASPECT_DEFAULTS, lookUp } from "../catalog/capability-table.ts";
import { REPLICATE_MODELS } from "../catalog/replicate-models.ts";
import type {
  ImageAdapterDeps,
  ImageInstance,
  ImageRequest,
  ListedMediaModel,
} from "../media-adapter.ts";
import { listedModel } from "../requests/service-answers.ts";
import { readReplicate } from "./replicate-access.ts";
import type { ReplicateRecords } from "./replicate-records.ts";
import { type CategorizedModel, type SchemaMedium, sourceOf } from "./schema-medium.ts";

/**
 * Bounds only the models found in collections, as each costs a request for its record. Those typed
 * in are read whatever their number.
 */
const MOST_FOUND = 24;
const READ_AT_ONCE = 6;

export async function replicateImageModels(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  signal?: AbortSignal,
): Promise<ListedMediaModel[]> {
  const found = await collection(instance, deps, "text-to-image", signal);
  // A typed id that the collection also names is listed once, at its typed place and without the
  // collection's description.
  const others = found.filter(({ id }) => !instance.models.includes(id));
  return [...instance.models.map((id) => ({ id, description: undefined })), ...others].map(
    ({ id, description }) => {
      const capabilities = lookUp(REPLICATE_MODELS, id, ASPECT_DEFAULTS);
      return listedModel(instance, id, capabilities, sourceOf(instance, id), { description });
    },
  );
}

/** Replicate's models for clips, or those for sounds. */
export class ReplicateSchemaModels<Schema> {
  readonly #instance: ImageInstance;
  readonly #deps: ImageAdapterDeps;
  readonly #records: ReplicateRecords;
  readonly #medium: SchemaMedium<Schema>;
  /** By the models' ids. */
  readonly #schemas = new Map<string, Schema>();

  constructor(
    instance: ImageInstance,
    deps: ImageAdapterDeps,
    records: ReplicateRecords,
    medium: SchemaMedium<Schema>,
  ) {
    this.#instance = instance;
    this.#deps = deps;
    this.#records = records;
    this.#medium = medium;
  }

  async list(signal?: AbortSignal): Promise<ListedMediaModel[]> {
    const typed = this.#instance.models.map((id) => ({ id }));
    const found = (await this.#found(signal)).slice(0, MOST_FOUND);
    return mapAtMost(READ_AT_ONCE, [...typed, ...found], (model) => this.#described(model, signal));
  }

  async input(request: ImageRequest): Promise<object> {
    const { model, signal } = request;
    // A schema that couldn't be read isn't kept, so this job goes out with the empty one and the
    // next job for the model tries again.
    if (!this.#schemas.has(model)) await this.#record(model, signal);
    return this.#medium.body(this.#schemas.get(model) ?? this.#medium.empty, request);
  }

  /** Each model once, at its first place, with the last category that names it. */
  async #found(signal?: AbortSignal): Promise<CategorizedModel[]> {
    const collections = await Promise.all(
      this.#medium.categories.map(async (category) => {
        const models = await collection(this.#instance, this.#deps, category, signal);
        return models.map(({ id }) => [id, { id, category }] as const);
      }),
    );
    // A Map keeps a key's first place but its last value: a, b from one category and b, c from the
    // next give a, b, c, with b under the second category.
    const models = new Map(collections.flat());
    for (const id of this.#instance.models) models.delete(id);
    return [...models.values()];
  }

  async #described(model: CategorizedModel, signal?: AbortSignal): Promise<ListedMediaModel> {
    const { id } = model;
    // Has to come before the lookup below, since reading the record is what fills `#schemas`.
    const record = await this.#record(id, signal);
    const schema = this.#schemas.get(id) ?? this.#medium.empty;
    const capabilities = this.#medium.capabilities(schema, model);
    const description = shortDescription(record);
    return listedModel(this.#instance, id, capabilities, sourceOf(this.#instance, id), {
      description,
    });
  }

  async #record(id: string, signal?: AbortSignal): Promise<Readonly<Record<string, unknown>>> {
    const record = await this.#records.read(id, signal);
    const schema = this.#medium.read(record);
    // A reading without a schema leaves one from an earlier reading in place.
    if (schema !== undefined) this.#schemas.set(id, schema);
    return record;
  }
}

async function collection(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  name: string,
  signal?: AbortSignal,
): Promise<{ readonly id: string; readonly description: string | undefined }[]> {
  const { models } = await readReplicate(instance, deps, `collections/${name}`, signal);
  return arr(models).flatMap((entry) => {
    const model = rec(entry);
    const { owner, name: modelName } = model;
    // An id needs both parts, so an entry lacking either is dropped and the rest of the collection
    // still counts.
    if (!str(owner) || !str(modelName)) return [];
    return { id: `${owner}/${modelName}`, description: shortDescription(model) };
  });
}

const shortDescription = ({ description }: Readonly<Record<string, unknown>>) =>
  str(description)?.slice(0, 200);
