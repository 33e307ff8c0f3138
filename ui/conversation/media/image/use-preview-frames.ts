import type { ImageProgress } from "@velmora/protocol/images";
import { useEffect, useState } from "react";
import { progressFraction } from "../media-progress.ts";

/** The last one fades into the finished picture. */
const PREVIEW_CLEAR_DELAY_MS = 520;

export interface PreviewFrame {
  readonly id: number;
  readonly mime: string;
  readonly data: string;
  readonly fraction: number | undefined;
}

/** The newest look at a picture in the making and the one before, until the picture has `landed`. */
export function usePreviewFrames(
  progress: ImageProgress | undefined,
  landed: boolean,
): readonly PreviewFrame[] {
  const [frames, setFrames] = useState<readonly PreviewFrame[]>([]);
  const [isOver, setIsOver] = useState(false);
  const newest = frames.at(-1);
  const preview = progress?.preview;
  if (preview && !isOver && preview.data !== newest?.data) {
    const frame = {
      ...preview,
      id: (newest?.id ?? 0) + 1,
      fraction: progressFraction(progress),
    };
    setFrames(newest ? [newest, frame] : [frame]);
  }
  useEffect(() => {
    if (!landed) return;
    const timer = setTimeout(() => setIsOver(true), PREVIEW_CLEAR_DELAY_MS);
    return () => clearTimeout(timer);
  }, [landed]);
  return isOver ? [] : frames;
}
