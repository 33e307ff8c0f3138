/*
 * Reads the schema that a model gives for its inputs, offers what it allows, and writes a request
 * back under the model's own field names. readInputs settles once which field plays which role;
 * videoCapabilities and videoBody both go by that choice, so what is offered and what is sent rest
 * on the same fields. Lengths, ratios and resolutions come from the fields' listed values or
 * bounds. Values that leave the choice to the model aren't offered.
 */
import type { ImageCapabilities, VideoDurations } from "@velmora/protocol/images";
import { dataUrl } from "../../providers/images/data-url.ts";
import { clamp } from "../durations.ts";
import { hostedVideo, usualSeconds } from "../hosted/hosted-video.ts";
import {
  addDefaults,
  type Components,
  type InputFields,
  inputFields,
  type SchemaField,
  usableNumbers,
} from "../hosted/input-schema.ts";
import type { ImageInput, ImageRequest } from "../media-adapter.ts";

type Role = "duration" | "firstFrame" | "lastFrame" | "audio";

/** What a model that makes clips takes, and under which names. */
export type VideoSchema = InputFields & { readonly [role in Role]?: string | undefined };

/** The names that a service's models give to each role, the likeliest first. */
export type VideoNames = Readonly<Record<Role, readonly string[]>>;

/** For a model of which nothing could be read. */
export const EMPTY_VIDEO_SCHEMA: VideoSchema = { fields: new Map(), required: [] };

export function readInputs(
  schema: unknown,
  components: Components,
  names: VideoNames,
): VideoSchema | undefined {
  const inputs = inputFields(schema, components);
  if (!inputs) return undefined;
  // The order of the names decides: where a schema has two fields that fit one role, the name that
  // stands first wins. A role without a match stays undefined, which for frames and audio means
  // that the model doesn't take them.
  const named = (role: Role) => names[role].find((name) => inputs.fields.has(name));
  return {
    ...inputs,
    duration: named("duration"),
    firstFrame: named("firstFrame"),
    lastFrame: named("lastFrame"),
    audio: named("audio"),
  };
}

export function videoCapabilities(schema: VideoSchema, family: string): ImageCapabilities {
  const { fields, required, firstFrame } = schema;
  const durations = durationsOf(fieldOf(schema, schema.duration));
  const fps = fields.get("fps");
  const rates = usableNumbers(fps?.enum ?? []);
  // From a list, usualSeconds picks the default length. From a range it is given a single
  // candidate, 5 seconds moved within the bounds: a range of 6 to 10 gives 6.
  return hostedVideo({
    family,
    ratios: choices(fields.get("aspect_ratio")),
    resolutions: choices(fields.get("resolution")),
    durations,
    defaultSeconds: usualSeconds(
      durations.kind === "list" ? durations.seconds : [clamp(5, durations.min, durations.max)],
    ),
    firstFrame: firstFrame !== undefined,
    lastFrame: schema.lastFrame !== undefined,
    firstFrameRequired: firstFrame !== undefined && required.includes(firstFrame),
    audio: schema.audio === undefined ? "none" : "optional",
    seed: fields.has("seed"),
    negativePrompt: fields.has("negative_prompt"),
    fps: rates,
    defaultFps: rates.length > 0 ? (usableNumbers([fps?.default])[0] ?? rates[0]) : undefined,
  });
}

/**
 * A field that isn't found comes back as an empty one, so durationsOf, asLength and spelled can
 * take it apart without a check.
 */
const fieldOf = ({ fields }: VideoSchema, name = ""): SchemaField => fields.get(name) ?? {};

/**
 * Listed values come first, then bounds, then the field's default as the only choice, or 5 seconds
 * where there is none. The list is sorted, so its order in the schema doesn't matter.
 */
function durationsOf({ type, enum: values = [], ...field }: SchemaField): VideoDurations {
  const seconds = usableNumbers(values).sort((a, b) => a - b);
  if (seconds.length > 0) return { kind: "list", seconds };
  const { minimum, maximum } = field;
  // Both bounds are needed, else the field falls through to its default. A minimum of 0 with a
  // maximum of 10 starts at 1; with a maximum of 0.5 it starts at 0.5, so that this start can't
  // pass the end.
  if (minimum !== undefined && maximum !== undefined && maximum > 0) {
    // Where a schema allows 0, that stands for a length that the model chooses.
    const min = minimum > 0 ? minimum : Math.min(1, maximum);
    return { kind: "range", min, max: maximum, ...(type === "integer" && { step: 1 }) };
  }
  return { kind: "list", seconds: [usableNumbers([field.default])[0] ?? 5] };
}

/** Among the values of a field, those that leave the choice to the model. */
const AUTO = ["auto", "adaptive"];

/**
 * Numbers become text, and "Auto" is dropped just as "auto" is. A field without listed values
 * gives an empty list.
 */
function choices(field: SchemaField = {}): string[] {
  return (field.enum ?? []).map(String).filter((choice) => !AUTO.includes(choice.toLowerCase()));
}

/** How a frame is written into the request. */
export type WriteFrame = (frame: ImageInput) => string | Promise<string>;

/** The input of a job that was fitted to the model. */
export async function videoBody(
  schema: VideoSchema,
  request: ImageRequest,
  writeFrame: WriteFrame = ({ mime, bytes }) => dataUrl(mime, bytes),
): Promise<Record<string, unknown>> {
  const { prompt, aspectRatio, seed, negativePrompt, video } = request;
  const body: Record<string, unknown> = { prompt };
  const add = (name: string | undefined, value: unknown) => {
    // Callers may pass whatever the request holds, since a missing name, a missing value or a
    // field that the schema lacks is skipped here. Only undefined counts as missing: an audio
    // setting of false is still sent.
    if (name !== undefined && value !== undefined && schema.fields.has(name)) body[name] = value;
  };
  add(schema.duration, video && asLength(fieldOf(schema, schema.duration), video.seconds));
  add("resolution", spelled(fieldOf(schema, "resolution"), video?.resolution));
  add("aspect_ratio", spelled(fieldOf(schema, "aspect_ratio"), aspectRatio));
  add("fps", video?.fps);
  add(schema.audio, video?.audio);
  add("seed", seed);
  // An empty negative prompt turns into undefined, so that add leaves it out.
  add("negative_prompt", negativePrompt || undefined);
  for (const role of ["firstFrame", "lastFrame"] as const) {
    const frame = video?.[role];
    // The role is checked before writeFrame runs, so no work goes into a frame that the model has
    // no field for. Writing may be asynchronous, and the first frame is finished before the last
    // one starts.
    if (frame && schema[role]) add(schema[role], await writeFrame(frame));
  }
  // This comes after the request's own values, so they are already in the body when the defaults
  // are added.
  addDefaults(schema, body);
  return body;
}

function asLength({ type, enum: values = [] }: SchemaField, seconds: number): string | number {
  // Listed values of "5" and "10" make the length text even if the field names no type. With
  // "auto", 5 and 10 it stays a number, because "auto" alone says nothing about how lengths are
  // written.
  const isText =
    type === "string" || values.some((value) => typeof value === "string" && !AUTO.includes(value));
  return isText ? String(seconds) : seconds;
}

/** As the model spells it: some write "720P". */
function spelled({ enum: values = [] }: SchemaField, wanted = ""): string | undefined {
  const name = wanted.toLowerCase();
  // A value that isn't listed goes out as it was asked for, and an empty one becomes undefined, so
  // that add skips it.
  return values.map(String).find((value) => value.toLowerCase() === name) ?? (wanted || undefined);
}
