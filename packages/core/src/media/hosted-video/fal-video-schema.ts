/*
 * Finds the input schema in the OpenAPI document of a model from fal's search, and hands it to the
 * shared code for video schemas. That code makes a `VideoSchema` of it, from which the
 * capabilities and the job's body are then derived.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { rec, str } from "../../loose-values.ts";
import { type Components, referred } from "../hosted/input-schema.ts";
import type { ImageRequest } from "../media-adapter.ts";
import {
  readInputs,
  type VideoNames,
  type VideoSchema,
  videoBody,
  videoCapabilities,
} from "./video-schema.ts";

/**
 * fal's models don't agree on names for the same input. A model that takes its first frame under a
 * name missing here isn't known to take one.
 */
const NAMES: VideoNames = {
  duration: ["duration"],
  firstFrame: [
    "start_image_url",
    "image_url",
    "first_frame_image_url",
    "first_frame_url",
    "input_image_url",
  ],
  lastFrame: ["end_image_url", "tail_image_url", "last_frame_image_url", "last_frame_url"],
  audio: ["generate_audio", "audio", "enable_audio"],
};

/** @param entry of fal's model search, with the model's OpenAPI document */
export const falVideoSchema = (entry: unknown): VideoSchema | undefined =>
  falInputs(entry, (schema, components) => readInputs(schema, components, NAMES));

export const falVideoCapabilities = (schema: VideoSchema): ImageCapabilities =>
  videoCapabilities(schema, "fal-video");

export const falVideoBody = (schema: VideoSchema, request: ImageRequest) =>
  videoBody(schema, request);

/** What `read` makes of the first input in a model's OpenAPI document that it can read. */
export function falInputs<Schema>(
  entry: unknown,
  read: (schema: unknown, components: Components) => Schema | undefined,
): Schema | undefined {
  const { paths, components } = rec(rec(entry).openapi);
  const schemas = rec(rec(components).schemas);
  for (const path of Object.values(rec(paths))) {
    const { content } = rec(rec(rec(path).post).requestBody);
    const reference = str(rec(rec(rec(content)["application/json"]).schema).$ref);
    // Paths without a posted JSON body that refers to a schema are passed over, and so is a schema
    // that `read` can't use. The search then goes on with the next path.
    const inputs = reference && read(referred(reference, schemas), schemas);
    if (inputs) return inputs;
  }
  return undefined;
}
