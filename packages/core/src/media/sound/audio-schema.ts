/** Hosted models for sounds of which only the schema of their input is known. */
import type {
  AudioCapabilities,
  AudioKind,
  ImageCapabilities,
  VideoDurations,
} from "@velmora/protocol/images";
import { isRecord, str } from "../../loose-values.ts";
import {
  addDefaults,
  type Components,
  type InputFields,
  inputFields,
  type SchemaField,
  usableNumbers,
} from "../hosted/input-schema.ts";
import type { ImageRequest } from "../media-adapter.ts";
import { soundModel } from "./sound-model.ts";
import { distinctVoices, voiceRecord, withVoices } from "./voices.ts";

/** The names that models give to each role, the likeliest first. */
const NAMES = {
  /** The words to say. */
  text: ["text", "input", "input_text", "gen_text", "script"],
  /** What it should sound like. */
  prompt: ["prompt", "caption", "tags", "description", "style_prompt"],
  voice: ["voice", "voice_id", "speaker", "voice_name", "speaker_id"],
  lyrics: ["lyrics", "lyrics_prompt"],
  duration: [
    ...["duration", "seconds_total", "duration_seconds", "audio_duration", "total_seconds"],
    ...["length", "music_length_ms", "duration_ms"],
  ],
  instrumental: ["instrumental", "force_instrumental", "make_instrumental", "is_instrumental"],
  speed: ["speed", "speaking_rate"],
  language: ["language", "language_code", "lang", "language_boost"],
  /** How to speak. */
  direction: ["instructions", "style", "style_instructions", "voice_description"],
} as const;

/**
 * An entry added to NAMES becomes a role by itself, and with it an optional key of AudioSchema.
 */
type Role = keyof typeof NAMES;

/** What a model that makes sounds takes, and under which names. */
export type AudioSchema = InputFields & { readonly [role in Role]?: string | undefined } & {
  /** Its length is in milliseconds. */
  readonly durationMs?: boolean;
};

/** For a model of which nothing could be read. */
export const EMPTY_AUDIO_SCHEMA: AudioSchema = { fields: new Map(), required: [] };

/**
 * Gives each role the first of its names for which the model has a field: with both gen_text and
 * script there, text becomes gen_text. The order inside NAMES therefore decides where values go.
 * Undefined means that no fields could be read, and EMPTY_AUDIO_SCHEMA can stand in for that.
 */
export function readAudioInputs(schema: unknown, components: Components): AudioSchema | undefined {
  const inputs = inputFields(schema, components);
  if (!inputs) return undefined;
  const roles: { [role in Role]?: string } = Object.fromEntries(
    Object.entries(NAMES).map(([role, names]) => [
      role,
      names.find((name) => inputs.fields.has(name)),
    ]),
  );
  // True for music_length_ms and duration_ms; the other names for a duration are taken as seconds.
  const durationMs = roles.duration?.endsWith("_ms") ?? false;
  // A model with voices reads its prompt aloud.
  const isReadAloud = !roles.text && roles.voice !== undefined;
  // The field changes its role: prompt and voice alone give a text of "prompt" and no prompt. This
  // only works because it's spread after the roles below and overrides them.
  const spoken = isReadAloud ? { text: roles.prompt, prompt: undefined } : {};
  return { ...inputs, ...roles, ...spoken, durationMs };
}

/**
 * Matched anywhere in the id and in either case. The pieces are joined with a bar, so one that
 * began or ended with a bar would add an empty choice, which matches every id.
 */
const MUSIC = new RegExp(
  [
    "music|song|lyria|ace-step|acestep|cassette|sonauto",
    "diffrhythm|yue|riffusion|mureka|sonilo|musicgen",
  ].join("|"),
  "i",
);
/**
 * Asked only after MUSIC, so an id that fits both counts as music.
 */
const EFFECTS = /sfx|foley|mmaudio|audioldm|sound/i;

/** @param category the service's own */
export function audioKinds(
  { text, voice, prompt, lyrics }: AudioSchema,
  { id, category }: { readonly id: string; readonly category?: string | undefined },
): AudioKind[] {
  if (category === "text-to-speech") return ["speech"];
  // Text is spoken when there is a voice for it or no prompt beside it: { text } and { text,
  // prompt, voice } are, { text, prompt } isn't. A category of text-to-audio overrules this in the
  // next step.
  const speaks = text !== undefined && (voice !== undefined || prompt === undefined);
  if (category !== "text-to-audio" && speaks) return ["speech"];
  if (lyrics !== undefined || MUSIC.test(id)) return ["music"];
  return EFFECTS.test(id) ? ["sound"] : ["music", "sound"];
}

/**
 * A role without a field becomes false or stays undefined, so only what the model can be told is
 * offered. Lyrics and vocals are added just for models that make music, and a maxLength of 0
 * counts as no limit.
 */
export function audioCapabilities(
  schema: AudioSchema,
  kinds: readonly AudioKind[],
  family: string,
): ImageCapabilities {
  const { fields, lyrics, instrumental } = schema;
  // A switch for instrumental music counts as well, since it makes sense only where there can be
  // vocals.
  const sings = lyrics !== undefined || instrumental !== undefined;
  const audio: AudioCapabilities = {
    kinds: [...kinds],
    ...voicesOf(fieldOf(schema, schema.voice)),
    direction: schema.direction !== undefined,
    speed: schema.speed !== undefined,
    maxChars: fieldOf(schema, schema.text).maxLength || undefined,
    ...lengthsOf(schema, kinds),
    ...(kinds.includes("music") && {
      lyrics: lyrics !== undefined,
      vocals: sings ? "optional" : "none",
    }),
  };
  return soundModel(audio, {
    family,
    seed: fields.has("seed"),
    negativePrompt: fields.has("negative_prompt"),
  });
}

/**
 * A role without a name and a name without a field both give an empty record, so the callers can
 * take it apart without a check.
 */
const fieldOf = ({ fields }: AudioSchema, name = ""): SchemaField => fields.get(name) ?? {};

function voicesOf({ enum: values = [], default: usual }: SchemaField) {
  const voices = distinctVoices(values.map((value) => voiceRecord(String(value))));
  const defaultVoice = str(usual) || undefined;
  // With a list, withVoices settles which voice is the default; without one the model's own
  // default is passed on unchecked.
  return voices.length > 0 ? withVoices(voices, defaultVoice) : { defaultVoice };
}

/**
 * In seconds, for models without a usable default. A shorter maximum wins: with 20 at most, the
 * default is 20.
 */
const USUAL_SECONDS = 30;

function lengthsOf(
  schema: AudioSchema,
  kinds: readonly AudioKind[],
): Pick<AudioCapabilities, "durations" | "defaultSeconds"> {
  if (schema.duration === undefined) return {};
  const field = fieldOf(schema, schema.duration);
  const scale = schema.durationMs ? 1000 : 1;
  const durations = durationsOf(field, scale);
  // The length of speech follows from its words.
  if (kinds.every((kind) => kind === "speech")) return { durations };
  // durationsOf makes a list only from at least one number, so Math.max can't be called with
  // nothing, which would give -Infinity.
  const longest = durations.kind === "list" ? Math.max(...durations.seconds) : durations.max;
  // A default may be a string: "8" becomes 8. One that isn't usable, such as -1, leaves this
  // undefined, and USUAL_SECONDS steps in.
  const [usual] = usableNumbers([field.default]);
  return {
    durations,
    defaultSeconds: usual ? usual / scale : Math.min(USUAL_SECONDS, longest),
  };
}

/**
 * Listed values win over limits, and both are divided by the scale, so the result is in seconds
 * whatever the model counts in.
 */
function durationsOf(field: SchemaField, scale: number): VideoDurations {
  const { type, enum: values = [], minimum, maximum = 0 } = field;
  const seconds = usableNumbers(values).map((value) => value / scale);
  if (seconds.length > 0) return { kind: "list", seconds: seconds.sort((a, b) => a - b) };
  // One limit alone isn't used: a minimum of 5 without a maximum still gives 1 to 600.
  if (minimum === undefined || maximum <= 0) return { kind: "range", min: 1, max: 600 };
  const max = maximum / scale;
  // Only whole seconds need a step; a field in whole milliseconds can take fractions of a second.
  const isWhole = type === "integer" && scale === 1;
  // The minimum is at least half a second but not above the maximum: 0 to 47 becomes 0.5 to 47,
  // while a maximum of 0.2 gives 0.2 for both.
  return {
    kind: "range",
    min: Math.min(Math.max(0.5, minimum / scale), max),
    max,
    ...(isWhole && { step: 1 }),
  };
}

/**
 * The first that the model has is the one looked at, even when its values hold no MP3 and a later
 * field's would.
 */
const FORMATS = ["output_format", "response_format", "format"];

/** The input of a job that was fitted to the model. */
export function audioBody(schema: AudioSchema, request: ImageRequest): Record<string, unknown> {
  const { fields, text, prompt } = schema;
  const { audio, seed, negativePrompt } = request;
  // Words to be spoken go to the field for text, everything else to the one that describes the
  // sound, and each falls back on the other. With neither, the prompt is sent under "prompt"
  // without the check that add makes.
  const subject = audio?.kind === "speech" ? (text ?? prompt) : (prompt ?? text);
  const body: Record<string, unknown> = { [subject ?? "prompt"]: request.prompt };
  // Drops undefined values and names the model doesn't have; false and 0 are sent, so a job can
  // also turn instrumental off.
  const add = (name: string | undefined, value: unknown) => {
    if (name !== undefined && value !== undefined && fields.has(name)) body[name] = value;
  };
  for (const role of ["voice", "direction", "speed", "language", "lyrics"] as const) {
    add(schema[role], audio?.[role]);
  }
  add(schema.instrumental, audio?.instrumental);
  add(schema.duration, audio?.seconds && asLength(schema, audio.seconds));
  add("seed", seed);
  add("negative_prompt", negativePrompt || undefined);
  const format = FORMATS.find((name) => fields.has(name));
  add(
    format,
    fieldOf(schema, format).enum?.find((value) => /^mp3/i.test(String(value))),
  );
  // Works on the body as the job has filled it: a duration_ms of 12,500 stays, although the
  // field's own default is 10,000.
  addDefaults(schema, body);
  return body;
}

/**
 * Doesn't choose from the list: 12.5 goes out as "12.5" even where only "5", "10" and "30" are
 * allowed, so the request has to be fitted beforehand. Strings are checked first and aren't
 * rounded; an integer field gets 13.
 */
function asLength(schema: AudioSchema, seconds: number): string | number {
  const { type, enum: values = [] } = fieldOf(schema, schema.duration);
  const length = schema.durationMs ? seconds * 1000 : seconds;
  if (type === "string" || values.some((value) => typeof value === "string")) return String(length);
  return type === "integer" ? Math.round(length) : length;
}

/** The address of the sound in a service's answer. */
export function soundUrl(answer: unknown): string | undefined {
  // Answers hold other strings as well, so a bare one counts only when it begins like an address.
  if (typeof answer === "string") return /^(?:https?|data):/.test(answer) ? answer : undefined;
  if (Array.isArray(answer)) return answer.map(soundUrl).find(Boolean);
  if (!isRecord(answer)) return undefined;
  const { audio, audio_file, audio_url, output, file, url } = answer;
  // The order is the preference. A record under one of these keys gives its url unchecked and
  // isn't searched any deeper, while strings and lists go through soundUrl again.
  return [audio, audio_file, audio_url, output, file, url]
    .map((value) => (isRecord(value) ? str(value.url) : soundUrl(value)))
    .find(Boolean);
}
