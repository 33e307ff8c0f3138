import type { GeneratedImageMeta } from "@velmora/protocol/images";
import type { ToolStep } from "../transcript-types.ts";

/** The clip or the sound of a call, also while its result is still on the way. */
export function madeMedia(
  { result, progress }: Pick<ToolStep, "progress" | "result">,
  kind: "video" | "audio",
): GeneratedImageMeta | undefined {
  if (result?.isError) return undefined;
  const made = result ? result.generated : progress?.images;
  return made?.find((item) => item.kind === kind);
}
