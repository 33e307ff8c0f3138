/*
 * Fills the place of a sound with a made-up waveform until the sound is there. The width of the
 * strip decides how many bars are drawn and the seed how high they are, so the picture stays the
 * same from one progress report to the next. The frame is the one the player uses.
 */
import type { AudioKind } from "@velmora/protocol/images";
import { useMemo } from "react";
import { Icon } from "../../../kit/icon.tsx";
import { MediaProgressBar } from "../media-progress-bar.tsx";
import { MediaSheen } from "../media-sheen.tsx";
import { soundFrameClass } from "./sound-frame-class.ts";
import { soundKindIcons, soundKindLabels } from "./sound-kinds.ts";
import { useWaveformBarCount } from "./use-waveform-bar-count.ts";
import { placeholderWaveform } from "./waveform.ts";
import { WaveformBars } from "./waveform-bars.tsx";

interface Props {
  /** Decides the waveform, which stays the same for it. */
  seed: string;
  kind: AudioKind;
  /**
   * From 0 to 1, or undefined while no share is known: then there is no progress bar.
   */
  fraction: number | undefined;
  /** Nothing goes on yet. */
  quiet: boolean;
}

/** Keeps the place of a sound that is being made. */
export function SoundPlaceholder({ seed, kind, fraction, quiet }: Props) {
  const { ref, count } = useWaveformBarCount();
  // The same array is kept while only the progress changes, so the memoized bars aren't drawn
  // again for it.
  const heights = useMemo(() => placeholderWaveform(seed, count), [seed, count]);
  return (
    <div className={soundFrameClass}>
      <span className="grid size-9 shrink-0 place-items-center rounded-full bg-fill-ghost-hover text-muted">
        <Icon icon={soundKindIcons[kind]} />
      </span>
      <div className="min-w-0 flex-1">
        <p className="text-sm text-muted">{soundKindLabels[kind]}</p>
        <div ref={ref} className="h-8">
          <WaveformBars heights={heights} className="bg-skeleton" />
        </div>
      </div>
      {!quiet && <MediaSheen />}
      {fraction !== undefined && <MediaProgressBar fraction={fraction} label="Making the sound" />}
    </div>
  );
}
