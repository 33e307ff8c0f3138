/*
 * Collects the pictures from the results of a run's tool steps, in step order, so the newest come
 * last, as the strip expects.
 */
import { blobUrl } from "../../client/blob-url.ts";
import type { StepItem } from "../transcript-types.ts";
import { toolImageLabel } from "./tool-image-label.ts";

/** A picture that a tool looked at or saved. */
export interface ToolImage {
  /**
   * Step key plus index, since one result can hold several pictures.
   */
  readonly key: string;
  readonly src: string;
  readonly alt: string;
  readonly tool: string;
}

export function toolImages(steps: readonly StepItem[]): ToolImage[] {
  return steps.flatMap((step) => {
    if (step.kind !== "tool" || !step.result) return [];
    const { saved, content } = step.result;
    // A saved file takes precedence over the content: a saved video yields no picture at all.
    const pictures = saved
      ? [saved].filter(({ mime }) => mime.startsWith("image/"))
      : content.filter((part) => part.type === "image");
    const tool = toolImageLabel(step.call.name);
    return pictures.map(({ blob }, index) => ({
      key: `${step.key} ${index}`,
      ...{ src: blobUrl(blob), alt: `${tool} image`, tool },
    }));
  });
}
