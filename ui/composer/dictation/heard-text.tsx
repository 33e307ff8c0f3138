/*
 * Shows the message with the heard words in italics at their place, followed by a blinking caret.
 */
import { type DictationAnchor, splitDictation } from "./dictated-text.ts";
import type { DictationState } from "./dictation-engine.ts";

export interface HeardTextProps extends Pick<DictationState, "heard" | "phase"> {
  anchor: DictationAnchor;
}

/** The message as it grows while somebody speaks. */
export function HeardText({ anchor, heard, phase }: HeardTextProps) {
  const { before, words, after } = splitDictation(anchor, heard);
  // "Listening…" appears only while there is no text at all, and no longer once dictation is
  // finishing.
  const isEmpty = !before && !words && !after;
  return (
    <>
      {before}
      <i>{words}</i>
      <span
        aria-hidden
        className="mx-px -mb-0.5 inline-block h-[1.1em] w-px animate-pulse bg-(--vm-text-primary) motion-reduce:animate-none"
      />
      {isEmpty && phase !== "finishing" && <span className="text-muted"> Listening…</span>}
      {after}
    </>
  );
}
