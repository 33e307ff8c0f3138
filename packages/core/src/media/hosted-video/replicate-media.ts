/*
 * Sets out how clips and sounds differ on Replicate, as two records of data and functions that the
 * listing of models and the building of input work through without knowing the medium.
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
  replicateInputs,
  replicateVideoCapabilities,
  replicateVideoInput,
  replicateVideoSchema,
} from "./replicate-video-schema.ts";
import type { SchemaMedium } from "./schema-medium.ts";
import { EMPTY_VIDEO_SCHEMA, type VideoSchema } from "./video-schema.ts";

export const REPLICATE_CLIPS: SchemaMedium<VideoSchema> = {
  categories: ["text-to-video", "image-to-video"],
  empty: EMPTY_VIDEO_SCHEMA,
  read: replicateVideoSchema,
  capabilities: replicateVideoCapabilities,
  body: replicateVideoInput,
};

/**
 * The order of the categories counts: a model in both keeps the last, so it is described as music
 * and not as speech.
 */
export const REPLICATE_SOUNDS: SchemaMedium<AudioSchema> = {
  categories: ["text-to-speech", "ai-music-generation"],
  empty: EMPTY_AUDIO_SCHEMA,
  read: (model) => replicateInputs(model, readAudioInputs),
  capabilities: (schema, model) =>
    audioCapabilities(schema, audioKinds(schema, model), "replicate-audio"),
  body: audioBody,
};
