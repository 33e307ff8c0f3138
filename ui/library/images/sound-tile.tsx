/*
 * Draws a sound in the gallery as a button with its kind, prompt, waveform and length. The bars
 * begin flat and get their real heights once the audio has been decoded, which waits a little so
 * that quick scrolling costs nothing.
 */
import type { GeneratedImage } from "@velmora/protocol/images";
import { useEffect, useState } from "react";
import { blobUrl } from "../../client/blob-url.ts";
import { formatPlayTime } from "../../conversation/media/media-times.ts";
import { decodeWaveform } from "../../conversation/media/sound/decode-waveform.ts";
import {
  hasSeveralVoices,
  kindOfSound,
  soundKindIcons,
  soundKindLabels,
  soundKindText,
} from "../../conversation/media/sound/sound-kinds.ts";
import { waveformBins } from "../../conversation/media/sound/waveform.ts";
import { WaveformBars } from "../../conversation/media/sound/waveform-bars.tsx";
import { Icon } from "../../kit/icon.tsx";
import { tileButtonClass } from "./gallery-tile.tsx";

const BARS = 40;
/**
 * As many bars as the real waveform has, so their number stays the same when it arrives.
 */
const flat = Array.from({ length: BARS }, () => 0.16);
/** Tiles that only fly past aren't read. */
const PAUSE_MS = 150;

interface Props {
  item: GeneratedImage;
  onOpen: () => void;
}

export function SoundTile({ item, onOpen }: Props) {
  // The voice is named beside the kind only if there is a single one; with several, the kind
  // stands alone.
  const { prompt, voice, seconds } = item;
  const kind = kindOfSound(item);
  const heights = useTileWaveform(blobUrl(item.blob));
  return (
    <button
      type="button"
      aria-label={`Play ${soundKindLabels[kind].toLowerCase()}: ${prompt}`}
      onClick={onOpen}
      className={`${tileButtonClass} flex flex-col gap-2 border bg-surface p-3 @max-[200px]:gap-1 @max-[200px]:p-2 text-left transition-colors hover:border-strong`}
    >
      <span className="flex w-full items-center gap-1.5 text-sm text-muted">
        <Icon icon={soundKindIcons[kind]} className="size-3.5" />
        <span className="truncate">
          {soundKindText(kind, voice && hasSeveralVoices(voice) ? undefined : voice)}
        </span>
      </span>
      <span className="min-h-0 flex-1">
        <span className="line-clamp-3 wrap-anywhere @max-[200px]:line-clamp-2 @max-[200px]:text-sm">
          {prompt}
        </span>
      </span>
      <span className="flex h-6 w-full items-center gap-2 text-sm text-muted tabular-nums">
        <WaveformBars heights={heights} className="bg-(--vm-border-strong)" />
        {seconds !== undefined && formatPlayTime(seconds)}
      </span>
    </button>
  );
}

/**
 * Gives flat bars first and the decoded ones later. If decoding yields nothing, the flat ones
 * stay.
 */
function useTileWaveform(url: string): readonly number[] {
  const [heights, setHeights] = useState<readonly number[]>(flat);
  useEffect(() => {
    // Clearing the timer only helps before decoding has begun. A decode that is already running
    // goes on, and this flag drops its result when the tile is gone or shows another sound.
    let isWanted = true;
    // The gallery unmounts tiles of rows that are far from view, so one that leaves within the
    // pause never starts to decode.
    const timer = setTimeout(async () => {
      const peaks = await decodeWaveform(url);
      if (isWanted && peaks) setHeights(waveformBins(peaks, BARS));
    }, PAUSE_MS);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [url]);
  return heights;
}
