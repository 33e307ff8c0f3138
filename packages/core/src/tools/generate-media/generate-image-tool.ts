/*
 * Defines the GenerateImage tool, with a description that depends on the tier and on the other
 * tools at hand. One `Input` serves both as the schema told in the full tier and as the parse
 * before each run. The compact tier is told a short pick of its fields, but its calls go through
 * the same parse. What passes is handed to the `generate` function, which makes the images and
 * words the result.
 */
import { z } from "zod";
import type { AgentTool, ToolDescribeContext } from "../agent-tool.ts";
import { defineTool, toolSchema } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";
import type { GenerateMedia } from "./generate-media.ts";
import { ImageReference } from "./image-reference.ts";

/**
 * Only `prompt` is required. The limits hold both in the told schema and in the parse, so a
 * `count` of 5 fails in either. Image ids need eight lowercase hexadecimal digits, which rules out
 * `img_AB12CD34`. The schema doesn't tie `mask` to `reference_images`: a mask alone passes, and
 * the order of the images is asked for only in the description.
 */
const Input = z.object({
  prompt: z.string().min(1).max(8000).describe("What the image shows."),
  negative_prompt: z
    .string()
    .max(2000)
    .optional()
    .describe("What it must not show, for models that take one."),
  aspect_ratio: z.string().optional().describe("Like 1:1, 16:9 or 2:3."),
  size: z.enum(["small", "medium", "large"]).optional(),
  count: z.int().min(1).max(4).optional().describe("How many to make."),
  quality: z.enum(["draft", "standard", "high"]).optional(),
  reference_images: z
    .array(ImageReference)
    .max(16)
    .optional()
    .describe("Images to change or to work from."),
  mask: ImageReference.optional().describe(
    "An image id: white where the first reference image may change.",
  ),
  model: z.string().optional().describe("Which image model; leave it out for the person’s choice."),
  seed: z.int().min(0).optional().describe("Repeats a result, on models that can."),
  transparent: z.boolean().optional().describe("A transparent background, on models that can."),
  options: z
    .object({
      steps: z.int().min(1).max(200).optional(),
      guidance: z.number().min(0).max(50).optional(),
      sampler: z.string().optional(),
      scheduler: z.string().optional(),
      loras: z
        .array(z.object({ name: z.string(), weight: z.number().optional() }))
        .max(8)
        .optional(),
    })
    .optional()
    .describe("Sampling settings for local models. Only when the person asks for them."),
});
/**
 * What `generate` gets after the parse. No defaults are filled in, so a field that was left out
 * stays undefined, and `generate` has to choose.
 */
export type GenerateImageInput = z.infer<typeof Input>;

/** With the mask, so that small models can change a marked area too. */
const CompactInput = Input.pick({
  prompt: true,
  aspect_ratio: true,
  reference_images: true,
  mask: true,
  model: true,
});

/**
 * Without `toldInput`, `defineTool` makes the full schema from `input` itself. The compact schema
 * narrows only what a model is told; `run` still accepts every field of `Input`.
 */
export const createGenerateImageTool = (generate: GenerateMedia<GenerateImageInput>): AgentTool =>
  defineTool({
    name: "GenerateImage",
    description: describe,
    input: Input,
    compactSchema: toolSchema(CompactInput),
    compactExample: { prompt: "<what the image shows, in detail>", aspect_ratio: "16:9" },
    readOnly: false,
    concurrent: true,
    run: generate,
  });

/**
 * Builds the text from the tier and from `has`, which says whether another tool is at hand, so
 * that the full text doesn't send the model to a tool it lacks.
 */
function describe({ tier, has }: ToolDescribeContext): string {
  // Returns before `has` is asked, so the compact text is the same whatever other tools there are.
  if (tier === "compact") {
    return descriptionLines(
      "Makes an image from a description and shows it to the person. Use it only when they ask for an image.",
      "- `prompt` describes what the image shows, in detail. Follow the prompt style in the note about image models.",
      "- To change an earlier or attached image, put its `img_…` id in `reference_images`.",
      "- A marked area comes with a mask id: pass it as `mask`, with the image first in `reference_images`.",
    );
  }
  // Both names give "artifact or inline_visual" in the line below, one gives just that name, and
  // none drops the line. The comparison with 0 matters: `descriptionLines` leaves out only
  // `false`, so a bare length of 0 would stay in as a line of its own.
  const drawn = ["artifact", "inline_visual"].filter(has);
  return descriptionLines(
    "Makes images from a text description and shows them in the conversation. A local server can take minutes.",
    "- Use it when the person asks for a picture, photo, illustration, logo or anything else to look at.",
    drawn.length > 0 &&
      `- Charts, diagrams and anything drawn from data or code belong in ${drawn.join(" or ")} instead.`,
    "- Write `prompt` as a full visual description: subject, setting, style, light and framing. Keep the person's specifics, and put text that must appear in the image in quotes.",
    "- The note about image models names those you can use and how each wants its prompt. Leave `model` out for the person's choice; switch only when they ask, or when another model clearly fits better, since switching can be slow on a local server.",
    "- To change an image that was made or attached, put its `img_…` id in `reference_images` and describe the result you want.",
    has("Read") && "- An image file in the folder gets its id when you open it with Read.",
    "- For a marked area, the person's message gives the image's id and a mask id: the image goes first in `reference_images`, the mask in `mask`, and `prompt` describes the whole picture after the change. When the model can't change one area, the result names models that can: tell the person, and call again with that `model`.",
    "- `aspect_ratio` is like `16:9`; people usually look best in a portrait format like `2:3`. `count` is for when the person wants options to pick from.",
    "- If you can see the result and it has a clear flaw, try once more with a better prompt. Don't try further without asking.",
    "- The images appear by themselves: never paste their ids or links into your reply.",
    "- A provider's refusal is final: tell the person, and don't reword the prompt to get around it. Never make sexual images of minors, whatever the model allows.",
  );
}
