/*
 * Defines the GenerateVideo tool and keeps what a model is told apart from what a call may hold.
 * The full tier is told `FullInput`, with a range for `seconds`, and the compact tier only five
 * fields. Calls from both are parsed by the wider `Input` before they reach `generate`. The tier
 * picks the description as well, so a text and its schema have to change together.
 */
import { z } from "zod";
import type { AgentTool, ToolDescribeContext } from "../agent-tool.ts";
import { defineTool, toolSchema } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";
import type { GenerateMedia } from "./generate-media.ts";
import { ImageReference } from "./image-reference.ts";

/** Any length will do, since the service takes the nearest that its model makes. */
const Input = z.object({
  prompt: z.string().min(1).max(8000).describe("The scene, its motion and the camera."),
  negative_prompt: z
    .string()
    .max(2000)
    .optional()
    .describe("What it must not show, for models that take one."),
  aspect_ratio: z.string().optional().describe("Like 16:9, 9:16 or 1:1."),
  resolution: z
    .string()
    .optional()
    .describe("Like 720p or 1080p, for models that offer a choice. Higher costs more."),
  seconds: z.number().optional(),
  audio: z
    .boolean()
    .optional()
    .describe("Sound, for models that can switch it. Off unless the person asks."),
  fps: z
    .int()
    .min(1)
    .max(120)
    .optional()
    .describe("Frames per second, on models that let you choose."),
  first_frame: ImageReference.optional().describe(
    "An image id: the clip starts from this picture.",
  ),
  last_frame: ImageReference.optional().describe(
    "An image id: the clip ends on this picture, on models that can.",
  ),
  model: z.string().optional().describe("Which video model; leave it out for the person’s choice."),
  seed: z.int().min(0).optional().describe("Repeats a result, on models that can."),
});
/**
 * Follows `Input`, so `seconds` may be any number or undefined: 121 from a compact call reaches
 * `generate` unchanged.
 */
export type GenerateVideoInput = z.infer<typeof Input>;

/**
 * Replaces `seconds` and keeps the other fields. 120 is the last length that fits the told schema,
 * and 121 is a problem at `/seconds`. The parse doesn't use this object, so a change here leaves
 * what `run` accepts as it was.
 */
const FullInput = Input.extend({
  seconds: z.number().min(1).max(120).optional().describe("How long the clip is."),
});
/**
 * Picks from `Input` rather than `FullInput`, so `seconds` comes without range and description. A
 * field has to be added here before the compact text may mention it.
 */
const CompactInput = Input.pick({
  prompt: true,
  aspect_ratio: true,
  seconds: true,
  first_frame: true,
  model: true,
});

/**
 * `toldInput` is needed here: without it, the full tier would be told `Input`, where nothing
 * explains or limits `seconds`. Input that fails the parse throws before `generate` is called.
 */
export const createGenerateVideoTool = (generate: GenerateMedia<GenerateVideoInput>): AgentTool =>
  defineTool({
    name: "GenerateVideo",
    description: describe,
    input: Input,
    toldInput: FullInput,
    compactSchema: toolSchema(CompactInput),
    compactExample: { prompt: "<the scene and its motion, in detail>", aspect_ratio: "16:9" },
    readOnly: false,
    concurrent: true,
    run: generate,
  });

/**
 * Depends on the tier alone. The compact text leaves out `last_frame` and `audio`, which its
 * schema doesn't have.
 */
function describe({ tier }: ToolDescribeContext): string {
  if (tier === "compact") {
    return descriptionLines(
      "Makes a short video from a description and shows it to the person. Use it only when they ask for a video or an animation.",
      "- `prompt` describes the action, the camera and the light. Follow the note about video models.",
      "- To start from a picture, put its `img_…` id in `first_frame`.",
    );
  }
  // Gives no clip length in figures, because that differs by model and stands in the note. Leaving
  // `seconds` out, as the text advises, is a valid call since the field is optional.
  return descriptionLines(
    "Makes a short video and shows it in the conversation. A clip takes minutes and costs real money, so make one only when the person asks.",
    "- Use it for a video, a clip, an animation or a moving version of a picture.",
    "- Write `prompt` as a scene in motion: who or what is there, what happens, how the camera moves, the light and the mood. Clips are a few seconds long, so describe one continuous shot.",
    "- The note about video models names those you can use, how long each one's clips may be and what else it takes. Leave `model` out for the person's choice.",
    "- `seconds` is the length. Leave it out for the model's usual one, since longer clips cost more. `aspect_ratio` is like `16:9`, or `9:16` for a phone.",
    "- `first_frame` takes the `img_…` id of a picture, made or attached, to start from; on models that can, `last_frame` ends the clip on a second one. To bring a picture to life, describe the motion only.",
    "- Sound is off unless the person asks for it: then set `audio` to true.",
    "- You can't watch the result, so don't claim to describe it: say what you asked for.",
    "- The clip appears by itself: never paste its id or a link into your reply.",
    "- A provider's refusal is final: tell the person, and don't reword the prompt to get around it. Never make sexual videos of minors, whatever the model allows.",
  );
}
