/*
 * Defines the GenerateAudio tool: what a call may hold, what a model is told about it, and the
 * instructions that go with it. `Input` parses each call, `FullInput` is the schema told in the
 * full tier, and `CompactInput` is the short one for the compact tier. The making is left to the
 * `generate` function passed in, whose output becomes the tool's result.
 */
import { AudioKind } from "@velmora/protocol/images";
import { z } from "zod";
import type { AgentTool, ToolDescribeContext } from "../agent-tool.ts";
import { defineTool, toolSchema } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";
import type { GenerateMedia } from "./generate-media.ts";

/**
 * Ties a name to a voice. Lines in `text` find their speaker by that name, as in `Ann: Hello`, so
 * an empty name is refused.
 */
const Speaker = z.object({
  name: z.string().min(1).max(40).describe("The name that starts their lines in `text`."),
  voice: z.string().min(1).max(200).describe("Their voice id, from the note."),
});

/** Any length will do, since the service takes the nearest that its model makes. */
const Input = z.object({
  kind: AudioKind.describe("Speech, music or a sound effect."),
  text: z.string().min(1).max(40_000).optional().describe("Speech: exactly the words to say."),
  direction: z
    .string()
    .max(2000)
    .optional()
    .describe("Speech: how to say it, on models that take directions."),
  voice: z.string().max(200).optional().describe("Speech: a voice id from the note."),
  speakers: z
    .array(Speaker)
    .min(2)
    .max(10)
    .optional()
    .describe("Speech between several people: who speaks and in which voice."),
  speed: z
    .number()
    .min(0.5)
    .max(2)
    .optional()
    .describe("Speech: 1 is normal, 1.2 a little faster."),
  language: z
    .string()
    .max(40)
    .optional()
    .describe("The language, like en or German, where the model needs telling."),
  prompt: z
    .string()
    .min(1)
    .max(4000)
    .optional()
    .describe("Music or sound: what it should sound like."),
  lyrics: z.string().max(10_000).optional().describe("Music: words to sing, on models that sing."),
  instrumental: z.boolean().optional().describe("Music: no vocals."),
  seconds: z.number().optional(),
  negative_prompt: z
    .string()
    .max(1000)
    .optional()
    .describe("What it must not have, for models that take one."),
  model: z.string().optional().describe("Which sound model; leave it out for the person’s choice."),
  seed: z.int().min(0).optional().describe("Repeats a result, on models that can."),
});
/**
 * Follows `Input`, not the stricter schema that models are told, so `generate` can get a `seconds`
 * of 0.4 or 900. Only `kind` is sure to be there: `{ kind: "speech" }` without `text` passes the
 * parse too, and what to do then is up to `generate`.
 */
export type GenerateAudioInput = z.infer<typeof Input>;

/**
 * Replaces `seconds` and keeps every other field. The range from 0.5 to 600 is for the told schema
 * alone: 0.4 is a problem there, while the parse with `Input` takes it.
 */
const FullInput = Input.extend({
  seconds: z.number().min(0.5).max(600).optional().describe("Music or sound: how long it is."),
});
/** With `instrumental`, as most music that people ask for is to play behind something. */
const CompactInput = Input.pick({
  kind: true,
  text: true,
  voice: true,
  prompt: true,
  instrumental: true,
  seconds: true,
  model: true,
});

/**
 * Whatever the told schemas allow has to pass `Input` as well, or a call that follows them would
 * throw in the parse before `generate` runs. When narrowing a field in `Input`, check `FullInput`
 * for an override of it. `CompactInput` picks from `Input`, so its `seconds` has neither range nor
 * description.
 */
export const createGenerateAudioTool = (generate: GenerateMedia<GenerateAudioInput>): AgentTool =>
  defineTool({
    name: "GenerateAudio",
    description: describe,
    input: Input,
    toldInput: FullInput,
    compactSchema: toolSchema(CompactInput),
    compactExample: {
      kind: "speech",
      text: "<the exact words to say>",
      voice: "<a voice id from the note>",
    },
    readOnly: false,
    concurrent: true,
    run: generate,
  });

/**
 * Picks the wording by tier and ignores which other tools there are. The compact text names only
 * fields that `CompactInput` has; a hint at `speakers` or `lyrics` there would lead to a call that
 * its schema refuses.
 */
function describe({ tier }: ToolDescribeContext): string {
  if (tier === "compact") {
    return descriptionLines(
      "Makes speech, music or a sound effect for the person to play. Use it only when they ask to hear something: a text read aloud, a song, a jingle, a sound.",
      '- `kind` "speech": `text` holds exactly the words to say, and `voice` is one from the note about sound models.',
      '- `kind` "music" or "sound": describe it in `prompt`.',
    );
  }
  // Voice ids and the abilities of single models are left to the note about sound models, so this
  // text needn't change with the models. What each kind needs is said only here and in the field
  // descriptions, as the schema doesn't make `text` or `prompt` depend on `kind`.
  return descriptionLines(
    "Makes a sound and shows it in the conversation for the person to play: speech read in a voice, a piece of music or a sound effect. Use it only when they ask to hear something.",
    '- For "speech", `text` is exactly what is said, word for word: write numbers, abbreviations and names as they should be spoken. Pick `voice` from the note about sound models, by its id, to suit what is said and who says it. `direction` says how to say it (calm, excited, whispered, an accent), on models that take directions.',
    "- For a conversation between people, give `speakers`, each with a name and a voice, and write `text` as lines that start with the speaker's name and a colon. On models that take only one speaker, make each speaker's lines as a call of their own.",
    '- For "music", `prompt` is the style, mood, tempo, instruments and structure. Words to sing go in `lyrics`, on models that sing; set `instrumental` for none. `seconds` is the length.',
    '- For "sound", `prompt` describes the effect or the ambience, and `seconds` is its length.',
    "- The note names the sound models you can use and what each one takes. Leave `model` out for the person's choice for that kind.",
    "- You can't hear the result, so don't claim to describe it.",
    "- It appears by itself: never paste its id or a link into your reply.",
    "- Never imitate a real person's voice, or make speech that pretends to come from someone real. Don't name real artists or ask for an existing song: describe the style, and write lyrics of your own.",
    "- A provider's refusal is final: tell the person, and don't reword the request to get around it.",
  );
}
