/*
 * Turns the progress of an image, video or sound job into a fraction, a blur and a line of text.
 * The exported text functions choose the words for their medium, and progressText picks among them
 * by phase. While a job is generating, a step or a percentage goes before those words, and a time
 * estimate follows if there is one.
 */
import type { AudioKind, ImageProgress } from "@velmora/protocol/images";
import { etaText } from "./media-times.ts";

type Progress = ImageProgress | undefined;

/** How much of a job is done, from 0 to 1, once that can be told. */
export function progressFraction(progress: Progress): number | undefined {
  if (progress?.phase === "finishing") return 1;
  if (progress?.phase !== "generating") return undefined;
  const { fraction, step, steps } = progress;
  // A reported fraction wins over the steps. Step 12 of 10 is held at 1; with 0 steps nothing is
  // divided and the result is undefined.
  return fraction ?? (steps && step !== undefined ? Math.min(1, step / steps) : undefined);
}

/** How much a preview is blurred, in pixels: it sharpens as the picture grows. */
export function previewBlur(fraction: number | undefined): number {
  if (fraction === undefined) return 6;
  // Falls from 14 px at the start to 0 at nine tenths: 0.45 gives 140 * 0.5 / 10 = 7.
  return Math.max(0, Math.round(140 * (1 - fraction / 0.9)) / 10);
}

export function imageProgressText(progress: Progress, count: number, waiting: boolean): string {
  const images = count === 1 ? "the image" : `${count} images`;
  return progressText(progress, waiting, {
    inLine: "Waiting for the image server",
    making: `Making ${images}`,
    saving: `Saving ${images}`,
  });
}

/** @param asked the length that was asked for */
export function videoProgressText(
  progress: Progress,
  asked: number | undefined,
  waiting: boolean,
): string {
  const seconds = progress?.seconds ?? asked;
  return progressText(progress, waiting, {
    inLine: "Waiting in line",
    making: seconds ? `Making a ${Math.round(seconds)} s video` : "Making the video",
    saving: "Saving the video",
  });
}

export function soundProgressText(
  progress: Progress,
  kind: AudioKind,
  asked: number | undefined,
  waiting: boolean,
): string {
  const seconds = progress?.seconds ?? asked;
  return progressText(progress, waiting, {
    inLine: "Waiting in line",
    making:
      kind === "music" && seconds
        ? `Making ${Math.round(seconds)} s of music`
        : `Making the ${kind}`,
    saving: "Saving the sound",
  });
}

interface Words {
  readonly inLine: string;
  readonly making: string;
  readonly saving: string;
}

function progressText(progress: Progress, waiting: boolean, words: Words): string {
  switch (progress?.phase) {
    case undefined:
      return waiting ? "Waiting for your answer" : "Getting ready";
    case "queued":
      // With 0 ahead the waiting words are used instead of a number.
      return progress.ahead ? `${progress.ahead} ahead of you` : words.inLine;
    case "freeing":
      return "Freeing the GPU";
    case "loading":
      return "Loading the model";
    case "finishing":
      return words.saving;
    case "generating": {
      const { etaMs } = progress;
      const made = madeText(progress) ?? words.making;
      return etaMs === undefined ? made : `${made} · ${etaText(etaMs)}`;
    }
  }
}

function madeText({ step, steps, fraction }: ImageProgress): string | undefined {
  // Steps go before the fraction here, the other way round from progressFraction.
  if (steps && step !== undefined) return `Step ${Math.min(step, steps)} of ${steps}`;
  return fraction === undefined ? undefined : `${Math.round(fraction * 100)}%`;
}
