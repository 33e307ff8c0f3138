import type { ImageCapabilities } from "@velmora/protocol/images";
import type { ImageInstance, ImageRequest } from "../media-adapter.ts";

/** A kind of media whose models a service describes by the schemas of their input alone. */
export interface SchemaMedium<Schema> {
  /** Under which the service lists such models. */
  readonly categories: readonly string[];
  /** For a model whose schema can't be had. */
  readonly empty: Schema;
  /** @param record the service's own of the model */
  readonly read: (record: unknown) => Schema | undefined;
  readonly capabilities: (schema: Schema, model: CategorizedModel) => ImageCapabilities;
  readonly body: (schema: Schema, request: ImageRequest) => object | Promise<object>;
}

export interface CategorizedModel {
  readonly id: string;
  readonly category?: string | undefined;
}

export const sourceOf = ({ models }: Pick<ImageInstance, "models">, id: string) =>
  models.includes(id) ? "default" : "detected";
