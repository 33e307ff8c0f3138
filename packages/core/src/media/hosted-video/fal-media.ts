/*
 * Describes fal's clips and sounds in one common shape: which categories to search, how to read a
 * schema, what it allows and how to build a job's input.
 */
import {
  type AudioSchema,
  audioBody,
  audioCapabilities,
  audioKinds,
  EMPTY_AUDIO_SCHEMA,
  readAudioInputs,
} from "../sound/audio-schema.ts";
import {
  falInputs,
  falVideoBody,
  falVideoCapabilities,
  falVideoSchema,
} from "./fal-video-schema.ts";
import type { SchemaMedium } from "./schema-medium.ts";
import { EMPTY_VIDEO_SCHEMA, type VideoSchema } from "./video-schema.ts";

export const FAL_CLIPS: SchemaMedium<VideoSchema> = {
  categories: ["text-to-video", "image-to-video"],
  empty: EMPTY_VIDEO_SCHEMA,
  read: falVideoSchema,
  capabilities: falVideoCapabilities,
  body: falVideoBody,
};

/**
 * The reader is used here before its declaration, while the module loads. This works because
 * function declarations are hoisted, and a const would throw.
 */
export const FAL_SOUNDS: SchemaMedium<AudioSchema> = {
  categories: ["text-to-speech", "text-to-audio"],
  empty: EMPTY_AUDIO_SCHEMA,
  read: falAudioSchema,
  // The model's id is needed as well, since the kinds of audio depend on both.
  capabilities: (schema, model) =>
    audioCapabilities(schema, audioKinds(schema, model), "fal-audio"),
  body: audioBody,
};

/** @param entry of fal's model search, with the model's OpenAPI document */
function falAudioSchema(entry: unknown): AudioSchema | undefined {
  return falInputs(entry, readAudioInputs);
}
