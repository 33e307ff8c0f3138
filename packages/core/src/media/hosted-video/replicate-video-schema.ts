/*
 * Turns a Replicate model's record into a video schema, and that schema into capabilities and the
 * input of a job. The input names and the limit on inline pictures are Replicate's own; the
 * reading and building around them come from `video-schema.ts`.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { rec } from "../../loose-values.ts";
import { dataUrl } from "../../providers/images/data-url.ts";
import { fitImage } from "../../providers/images/fit-image.ts";
import type { Components } from "../hosted/input-schema.ts";
import type { ImageInput, ImageRequest } from "../media-adapter.ts";
import {
  readInputs,
  type VideoNames,
  type VideoSchema,
  videoBody,
  videoCapabilities,
} from "./video-schema.ts";

/**
 * The name found in a model's schema is also the one its input uses: a model with `seconds` gets
 * `seconds: 3`, not `duration: 3`.
 */
const NAMES: VideoNames = {
  duration: ["duration", "seconds"],
  firstFrame: [
    "image",
    "start_image",
    "first_frame_image",
    "first_frame",
    "input_image",
    "input_reference",
  ],
  lastFrame: ["last_frame", "last_frame_image", "end_image", "tail_image"],
  audio: ["generate_audio"],
};

/** @param model its record, with the latest version's schemas */
export const replicateVideoSchema = (model: unknown): VideoSchema | undefined =>
  replicateInputs(model, (schema, components) => readInputs(schema, components, NAMES));

export const replicateVideoCapabilities = (schema: VideoSchema): ImageCapabilities =>
  videoCapabilities(schema, "replicate-video");

export const replicateVideoInput = (schema: VideoSchema, request: ImageRequest) =>
  videoBody(schema, request, replicateFrame);

/**
 * Serves sounds as well, with their own `read`. A level lacking in the record leaves `Input`
 * undefined instead of throwing, and `read` decides what that means.
 */
export function replicateInputs<Schema>(
  model: unknown,
  read: (schema: unknown, components: Components) => Schema,
): Schema {
  const { openapi_schema } = rec(rec(model).latest_version);
  const schemas = rec(rec(rec(openapi_schema).components).schemas);
  return read(schemas.Input, schemas);
}

const FRAME_SIDE = 2048;
/**
 * Counted before base64, which adds a third: 180,000 bytes become 240,000 characters.
 */
const FRAME_BYTES = 180_000;

/** Replicate takes only small pictures inside a request. */
export async function replicateFrame({ bytes, mime }: Pick<ImageInput, "bytes" | "mime">) {
  const fitted = await fitImage(bytes, mime, FRAME_SIDE, FRAME_BYTES);
  if (!fitted.ok) {
    throw new Error(`The picture ${fitted.reason}, and Replicate takes only small ones inline.`);
  }
  return dataUrl(fitted.image.mime, fitted.image.bytes);
}
