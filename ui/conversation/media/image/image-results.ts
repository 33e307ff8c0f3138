/*
 * Reads from a call, its progress and its result which pictures there are, how many to expect and
 * why some are missing. The functions keep no state and fall back to a plain value when something
 * is absent.
 */
import { type GeneratedImageMeta, type ImageProgress, imageId } from "@velmora/protocol/images";
import type { ToolCallPart, ToolResultPart } from "@velmora/protocol/messages";
import { ONLY_THESE_CAME_BACK } from "@velmora/protocol/tool-texts";
import { asRecord, asString, toolResultPlainText } from "../../steps/tool-call-input.ts";

const MAX_IMAGES = 4;

/** The pictures of a call, also while its result is still on the way. */
export function imageResultsOf(
  call: ToolCallPart,
  result: ToolResultPart | undefined,
  progress: ImageProgress | undefined,
): readonly GeneratedImageMeta[] {
  // Progress counts only until there is a result; after an error, pictures that came with the
  // progress are no longer listed.
  if (!result) return progress?.images ?? [];
  if (result.isError) return [];
  if (result.generated?.length) return result.generated;
  // Without records of its own, the result's image parts are brought into the same form, with a
  // size of 0 by 0 and the prompt of the call.
  const prompt = asString(asRecord(call.input).prompt);
  return result.content.flatMap((part) =>
    part.type === "image"
      ? {
          ...{ id: imageId(part.blob), blob: part.blob, mime: part.mime },
          ...{ width: 0, height: 0, prompt, ref: "", modelName: "" },
        }
      : [],
  );
}

export function expectedImageCount(
  call: ToolCallPart,
  progress: ImageProgress | undefined,
): number {
  if (progress?.count !== undefined) return progress.count;
  const { count } = asRecord(call.input);
  // 2.7 gives 2, 9 gives 4, and 0 or a text gives 1. A count from the progress is taken as it is,
  // without this limit.
  return typeof count === "number" && count >= 1 ? Math.min(MAX_IMAGES, Math.floor(count)) : 1;
}

/** Why fewer pictures came back than were asked for. */
export function missingImagesNote(result: ToolResultPart | undefined): string | null {
  const lines = toolResultPlainText(result).split("\n");
  const line = lines.find((each) => each.startsWith(ONLY_THESE_CAME_BACK));
  return line?.slice(ONLY_THESE_CAME_BACK.length) ?? null;
}
