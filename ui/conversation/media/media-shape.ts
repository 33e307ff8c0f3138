import type { ImageProgress } from "@velmora/protocol/images";
import type { ToolCallPart } from "@velmora/protocol/messages";
import { asRecord } from "../steps/tool-call-input.ts";

/** In pixels, or only their ratio. */
export interface MediaShape {
  readonly width: number;
  readonly height: number;
}

/** The shape of what is being made, as far as it is known. */
export function expectedShape(
  call: ToolCallPart,
  progress: ImageProgress | undefined,
  fallback: MediaShape,
): MediaShape {
  if (progress?.width && progress.height) return { width: progress.width, height: progress.height };
  return shapeOfRatio(asRecord(call.input).aspect_ratio) ?? fallback;
}

/** Reads "16:9", "16 x 9" and "3/2". */
export function shapeOfRatio(ratio: unknown): MediaShape | undefined {
  const [, width, height] =
    /^\s*(\d*\.?\d+)\s*[:x/]\s*(\d*\.?\d+)\s*$/.exec(typeof ratio === "string" ? ratio : "") ?? [];
  const shape = { width: Number(width), height: Number(height) };
  return shape.width > 0 && shape.height > 0 ? shape : undefined;
}

/** The size that a record tells; those of older conversations may have none. */
export const recordedShape = ({ width, height }: MediaShape): MediaShape | undefined =>
  width && height ? { width, height } : undefined;
