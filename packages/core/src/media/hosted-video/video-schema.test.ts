/*
 * Checks how video schemas are read from what models publish, and which capabilities and request
 * bodies follow from them. Both fal and Replicate go through the same steps: schema, then
 * capabilities, then body. Small made schemas show one rule at a time, and one large entry shows
 * them together. The last tests cover models without a schema and pictures too large to send
 * inline.
 */
import { randomBytes } from "node:crypto";
import { expect, test } from "vitest";
import { madeRequest } from "../made-media.ts";
import type { ImageInput, VideoJob } from "../media-adapter.ts";
import { falVideoBody, falVideoCapabilities, falVideoSchema } from "./fal-video-schema.ts";
import {
  replicateFrame,
  replicateVideoCapabilities,
  replicateVideoInput,
  replicateVideoSchema,
} from "./replicate-video-schema.ts";
import { EMPTY_VIDEO_SCHEMA, type VideoSchema } from "./video-schema.ts";

/**
 * Two bytes are enough, as a small picture isn't decoded; in base64 they are `AQI=`.
 */
const frame: ImageInput = { bytes: new Uint8Array([1, 2]), mime: "image/webp", name: "a.webp" };

/** What a model on Replicate with these properties takes. */
function schemaOf(properties: object, more: object = {}): VideoSchema {
  const schemas = { Input: { properties, ...more } };
  // The nesting is that of a model's record, down to the `Input` that is read.
  const model = { latest_version: { openapi_schema: { components: { schemas } } } };
  return replicateVideoSchema(model) ?? EMPTY_VIDEO_SCHEMA;
}

/**
 * Each request asks for 4 seconds. The usual length is the one nearest to 5, and the longer of two
 * equally near: 4, 6 and 8 give 6. Listed lengths are sorted, and words such as "auto" are left
 * out. A range from 0 is offered from 1, and whole numbers get a step of 1. The last column shows
 * the type as well: a model whose lengths are strings gets "4", not 4. A property that tells
 * nothing stands for 5 seconds.
 */
const lengths: readonly (readonly [
  property: object,
  durations: object,
  usual: number,
  sent: unknown,
])[] = [
  [{ enum: ["10", "5"] }, { kind: "list", seconds: [5, 10] }, 5, "4"],
  [{ enum: [5, 10, "auto"] }, { kind: "list", seconds: [5, 10] }, 5, 4],
  [{ enum: [5, "Auto"] }, { kind: "list", seconds: [5] }, 5, "4"],
  [{ enum: [3, 4] }, { kind: "list", seconds: [3, 4] }, 4, 4],
  [{ enum: [4, 6, 8] }, { kind: "list", seconds: [4, 6, 8] }, 6, 4],
  [{ type: "integer", minimum: 2, maximum: 4 }, { kind: "range", min: 2, max: 4, step: 1 }, 4, 4],
  [{ type: "number", minimum: 0, maximum: 9 }, { kind: "range", min: 1, max: 9 }, 5, 4],
  [{ type: "string", default: "8" }, { kind: "list", seconds: [8] }, 8, "4"],
  [{}, { kind: "list", seconds: [5] }, 5, 4],
];

test.each(lengths)("a length of %j", async (duration, durations, defaultSeconds, sent) => {
  const schema = schemaOf({ duration });
  expect(replicateVideoCapabilities(schema).video).toMatchObject({ durations, defaultSeconds });
  const request = madeRequest({ video: { seconds: 4 } });
  // The 4 is sent even where the list offers only 5 and 10: the body changes its type but doesn't
  // move it to a listed length.
  expect((await replicateVideoInput(schema, request)).duration).toBe(sent);
});

test("a model's own names are found, through references and alternatives", async () => {
  // The schema of the input has to be found under the path that is posted to, past one that is
  // only read. `Ratio` sits behind a reference inside `allOf`, and the last frame behind an
  // alternative to null. `Loop` refers to itself, so following references must come to an end.
  // `mode`, `style` and `loop` are required but unknown to the adapter, and only the first has a
  // default of use.
  const entry = {
    openapi: {
      paths: {
        "/requests/{id}": { get: {} },
        "/": {
          post: {
            requestBody: {
              content: { "application/json": { schema: { $ref: "#/components/schemas/Job" } } },
            },
          },
        },
      },
      components: {
        schemas: {
          Ratio: { type: "string", enum: ["auto", "16:9", "9:16"] },
          Loop: { $ref: "#/components/schemas/Loop" },
          Job: {
            required: ["prompt", "image_url", "mode", "style", "loop"],
            properties: {
              prompt: { type: "string" },
              image_url: { type: "string" },
              tail_image_url: { anyOf: [{ type: "null" }, { type: "string" }] },
              aspect_ratio: { allOf: [{ $ref: "#/components/schemas/Ratio" }], default: "auto" },
              resolution: { enum: ["1080P", "720P"] },
              fps: { enum: [24, 30], default: 30 },
              generate_audio: { type: "boolean" },
              seed: { type: "integer" },
              mode: { default: "pro" },
              style: { default: null },
              loop: { $ref: "#/components/schemas/Loop" },
            },
          },
        },
      },
    },
  };
  const schema = falVideoSchema(entry) ?? EMPTY_VIDEO_SCHEMA;
  // "auto" is no ratio to choose, and resolutions are sorted from small to large. The first frame
  // is required because `image_url` is in the `required` list.
  expect(falVideoCapabilities(schema)).toMatchObject({
    family: "fal-video",
    output: "video",
    sizes: { kind: "aspect", ratios: ["16:9", "9:16"], classes: ["720P", "1080P"] },
    seed: true,
    negativePrompt: false,
    video: {
      resolutions: ["720P", "1080P"],
      fps: [24, 30],
      defaultFps: 30,
      firstFrame: true,
      lastFrame: true,
      firstFrameRequired: true,
      audio: "optional",
    },
  });
  // The resolution is written in small letters on purpose, while the schema has `720P`.
  const job: VideoJob = {
    ...{ seconds: 5, resolution: "720p", fps: 24, audio: false },
    ...{ firstFrame: frame, lastFrame: frame },
  };
  const more = { aspectRatio: "9:16", seed: 7, negativePrompt: "fog" };
  // The resolution takes the schema's spelling. The length and the negative prompt are missing,
  // since the schema has no property for either. `mode` is filled in from its default; `style`,
  // whose default is null, and `loop`, which has none, are left out.
  expect(await falVideoBody(schema, madeRequest({ ...more, video: job }))).toEqual({
    prompt: "A lighthouse",
    resolution: "720P",
    aspect_ratio: "9:16",
    fps: 24,
    generate_audio: false,
    seed: 7,
    image_url: "data:image/webp;base64,AQI=",
    tail_image_url: "data:image/webp;base64,AQI=",
    mode: "pro",
  });
  const other = madeRequest({ video: { seconds: 5, resolution: "4k" } });
  // A resolution the schema doesn't list has no spelling to take over and is sent as it was asked
  // for.
  expect(await falVideoBody(schema, other)).toMatchObject({ resolution: "4k" });
});

test("a model that tells nothing makes plain clips", async () => {
  // Undefined, not an empty schema: this tells callers that nothing was read, and they put the
  // empty one in its place.
  expect(falVideoSchema({ openapi: { paths: { "/": {} } } })).toBeUndefined();
  expect(replicateVideoSchema(undefined)).toBeUndefined();
  expect(falVideoCapabilities(EMPTY_VIDEO_SCHEMA)).toMatchObject({
    sizes: { kind: "aspect", ratios: ["16:9"], classes: [] },
    video: {
      durations: { kind: "list", seconds: [5] },
      defaultSeconds: 5,
      firstFrame: false,
      lastFrame: false,
      audio: "none",
    },
  });
  const request = madeRequest({ seed: 3, video: { seconds: 5, firstFrame: frame } });
  // Seed, length and first frame are all dropped, as no property is known that could carry them.
  // The prompt is sent regardless.
  expect(await falVideoBody(EMPTY_VIDEO_SCHEMA, request)).toEqual({ prompt: "A lighthouse" });
});

test("Replicate gets only small pictures inside a request", async () => {
  expect(await replicateFrame(frame)).toBe("data:image/webp;base64,AQI=");
  // One byte over the limit, and random bytes, which are no picture that could be made smaller.
  const large = { bytes: new Uint8Array(randomBytes(180_001)), mime: "image/webp" };
  await expect(replicateFrame(large)).rejects.toThrow(
    "The picture is 0.2 MB and can't be reduced, and Replicate takes only small ones inline.",
  );
});
