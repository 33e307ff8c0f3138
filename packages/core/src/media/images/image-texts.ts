/** What models are told about pictures that were made, and about those who make them. */
import type { GeneratedImageMeta, ImageModelInfo } from "@velmora/protocol/images";
import type { MessageError } from "@velmora/protocol/messages";
import { ONLY_THESE_CAME_BACK } from "@velmora/protocol/tool-texts";
import type { ToolOutput } from "../../tools/agent-tool.ts";

/** A line for each model. */
export function imageModelList(models: readonly ImageModelInfo[]): string {
  // A model that takes tags and can edit gives "- p/x (X): prompt in comma-separated tags, can
  // change images". No models give an empty string.
  return models
    .map(({ ref, displayName, description, capabilities }) => {
      const { promptStyle, negativePrompt, edit } = capabilities;
      const traits = [
        promptStyle === "tags" ? "prompt in comma-separated tags" : "prompt in plain sentences",
        ...(negativePrompt ? ["takes a negative prompt"] : []),
        ...(edit ? ["can change images"] : []),
      ];
      const name = description ? `${displayName}, ${description}` : displayName;
      return `- ${ref} (${name}): ${traits.join(", ")}`;
    })
    .join("\n");
}

/**
 * What imagesOutput needs from a finished call. There must be at least one picture; notes may be
 * empty.
 */
export interface MadeImages {
  readonly images: readonly GeneratedImageMeta[];
  readonly notes: readonly string[];
  /** What ended the job after some of its pictures. */
  readonly error?: MessageError | undefined;
  readonly tookMs: number;
}

/**
 * Builds the answer to a call that made pictures. The first picture speaks for all: its size,
 * seed, model and reworded prompt are the ones told, while the ids of all are listed in order.
 */
export function imagesOutput({ images, notes, error, tookMs }: MadeImages): ToolOutput {
  const [first] = images;
  if (!first) throw new Error("There is nothing to tell of no images.");
  const { width, height, seed, modelName, revisedPrompt } = first;
  const facts = [
    `${width}×${height}`,
    ...(seed === undefined ? [] : [`seed ${seed}`]),
    durationText(tookMs),
  ].join(", ");
  const made = images.length === 1 ? "an image" : `${images.length} images`;
  const ids = images.map(({ id }) => id).join(", ");
  // The optional lines follow in a fixed order, with the error last, so that it reads as the end
  // of the story.
  const lines = [
    `Generated ${made} with ${modelName} (${facts}): ${ids}. They're on screen for the person: don't repeat them, link to them or describe them unless asked.`,
    ...(revisedPrompt ? [`The service reworded the prompt to: ${revisedPrompt}`] : []),
    ...(notes.length > 0 ? [notes.join(" ")] : []),
    ...(error ? [ONLY_THESE_CAME_BACK + error.message] : []),
  ];
  // The model gets the text first and then the pictures themselves; generated carries their full
  // details beside that content.
  return {
    content: [
      { type: "text", text: lines.join("\n") },
      ...images.map(({ mime, blob }) => ({ type: "image" as const, mime, blob })),
    ],
    generated: images,
  };
}

function durationText(ms: number): string {
  const seconds = ms / 1000;
  // The bound is 9.95 and not 10 because toFixed(1) would turn 9.96 into "10.0". So 9940 ms gives
  // "9.9 s" and 9960 ms gives "10 s".
  return `${seconds.toFixed(seconds < 9.95 ? 1 : 0)} s`;
}

/** For a call with a mask whose model can't use one. */
export function cannotMask(
  providerName: string,
  { displayName, ref: chosen }: ImageModelInfo,
  able: readonly ImageModelInfo[],
): string {
  const head = `${providerName}'s ${displayName} can't change just one area.`;
  // Leaves out the model that was just refused, so that the answer can't send the caller back to
  // it.
  const others = able.filter(({ ref }) => ref !== chosen);
  if (others.length === 0) {
    return `${head} No image model here can. Tell the person that, and offer to change the whole picture instead, without a mask: describe the result you want and pass only the image in \`reference_images\`.`;
  }
  const names = others.map(({ ref, displayName: name }) => `${ref} (${name})`).join(", ");
  return `${head} These can: ${names}. Say so, then call again with \`model\` set to one of them (a local server may need a moment to switch).`;
}

/** For a message in which the person brushed over part of a picture. */
export function areaNoteText(
  imageId: string,
  maskId: string,
  able: readonly ImageModelInfo[],
): string {
  // An empty list gives an empty string, which picks the other sentence below.
  const refs = able.map(({ ref }) => ref).join(", ");
  // The ids stand in the text exactly as the call needs them. The image goes into
  // `reference_images` because #generate refuses a mask without one, and shapes the mask to the
  // first image there.
  return [
    `The person brushed over part of the image ${imageId} and wants only that area changed. Their message says how.`,
    `Call GenerateImage with \`reference_images\` ["${imageId}"] and \`mask\` "${maskId}". The mask is not a picture to look at or describe: white marks the area to change.`,
    "`prompt` describes the whole picture as it should look afterwards, with the change made, in the style of the original; everything outside the area stays as it is. Keep the original's aspect ratio.",
    refs
      ? `Image models that can change one area: ${refs}.`
      : "No image model here is known to change just one area; if GenerateImage says so, tell the person and offer to change the whole picture instead.",
    "If GenerateImage says the model can't change one area, follow what it says. Never paste the ids into your reply.",
  ].join("\n");
}
