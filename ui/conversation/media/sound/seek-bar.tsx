/*
 * Draws a sound's waveform as a slider that seeks by pointer and by key. Two equal sets of bars
 * lie on top of each other, with the upper one clipped to the played share. Each render gives that
 * layer the same clip of 0, so the caller has to move it on the element it gets through playedRef.
 * Seeking works in fractions from 0 to 1 while playback tells seconds, so the keys convert.
 */
import { type KeyboardEvent, type PointerEvent, type Ref, useRef, useState } from "react";
import { classNames } from "../../../kit/class-names.ts";
import { formatPlayTime } from "../media-times.ts";
import type { usePlayback } from "./use-playback.ts";
import { useWaveformBarCount } from "./use-waveform-bar-count.ts";
import { waveformBins } from "./waveform.ts";
import { WaveformBars } from "./waveform-bars.tsx";

interface Props {
  playback: ReturnType<typeof usePlayback>;
  /** Null until it is known. */
  peaks: readonly number[] | null;
  /** Gets the layer whose left part is what was played. */
  playedRef: Ref<HTMLDivElement>;
  /** Where a mouse points, from 0 to 1. */
  onHover: (fraction: number | null) => void;
  className: string;
}

const KEY_SECONDS = 5;
const KEY_SHARE = 0.1;
const FLAT = 0.16;

/** A sound's waveform, which is also how one gets to another place in it. */
export function SeekBar({ playback, peaks, playedRef, onHover, className }: Props) {
  const { duration, second, seek, toggle } = playback;
  const { ref, count } = useWaveformBarCount();
  const [hovered, setHovered] = useState<number | null>(null);
  const isDragging = useRef(false);
  // Without peaks the bars all get the same low height, so the slider already has its look and its
  // use.
  const heights = peaks ? waveformBins(peaks, count) : Array.from({ length: count }, () => FLAT);

  const hover = (fraction: number | null) => {
    setHovered(fraction);
    onHover(fraction);
  };
  const fractionAt = ({ clientX, currentTarget }: PointerEvent<HTMLElement>) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    // A drag can leave the bar: with its left edge at 100 and a width of 200, a pointer at 350
    // gives 1.25, which is held at 1.
    return Math.min(1, Math.max(0, (clientX - left) / width));
  };
  const letGo = () => {
    isDragging.current = false;
  };

  const command = (key: string): (() => void) | undefined => {
    // Without a length there is nothing to divide by, and no key is taken, not even Space or
    // Enter.
    if (duration <= 0) return undefined;
    // At second 30 of 120, ArrowRight asks for 0.25 + 5 / 120, about 0.29. Near the ends the sum
    // can pass 0 or 1, so seek has to bear that.
    const by = (share: number) => () => seek(second / duration + share);
    switch (key) {
      case "ArrowRight":
      case "ArrowUp":
        return by(KEY_SECONDS / duration);
      case "ArrowLeft":
      case "ArrowDown":
        return by(-KEY_SECONDS / duration);
      case "PageUp":
        return by(KEY_SHARE);
      case "PageDown":
        return by(-KEY_SHARE);
      case "Home":
        return () => seek(0);
      case "End":
        return () => seek(1);
      case " ":
      case "Enter":
        return toggle;
      default:
        return undefined;
    }
  };
  const place = formatPlayTime(second);

  return (
    <div
      ref={ref}
      role="slider"
      tabIndex={0}
      aria-label="Position"
      aria-valuemin={0}
      aria-valuemax={Math.round(duration)}
      aria-valuenow={second}
      aria-valuetext={duration > 0 ? `${place} of ${formatPlayTime(duration)}` : place}
      onKeyDown={(event: KeyboardEvent) => {
        const run = command(event.key);
        if (!run) return;
        // Arrows, Page Up, Page Down and Space would otherwise scroll the page as well.
        event.preventDefault();
        run();
      }}
      onPointerDown={(event) => {
        if (!event.isPrimary || event.button !== 0) return;
        isDragging.current = true;
        // The capture keeps moves and the release coming here when the pointer is outside the bar,
        // so a drag goes on there and still ends.
        event.currentTarget.setPointerCapture(event.pointerId);
        seek(fractionAt(event));
      }}
      onPointerMove={(event) => {
        if (isDragging.current) seek(fractionAt(event));
        // Touch and pen seek without setting the hover line.
        if (event.pointerType === "mouse") hover(fractionAt(event));
      }}
      onPointerUp={letGo}
      onPointerCancel={letGo}
      onPointerLeave={() => hover(null)}
      className={classNames("relative touch-none rounded-xs", className)}
    >
      <WaveformBars heights={heights} className="bg-(--vm-border-strong)" />
      <div ref={playedRef} style={playedStyle(0)} className="absolute inset-0">
        <WaveformBars heights={heights} className="bg-accent" />
      </div>
      {hovered !== null && (
        <span
          style={{ left: `${hovered * 100}%` }}
          className="pointer-events-none absolute inset-y-0 w-px bg-(--vm-border-stronger)"
        />
      )}
    </div>
  );
}

/** Shows only the left share of a layer. */
export const playedStyle = (fraction: number) => ({
  clipPath: `inset(0 ${(1 - fraction) * 100}% 0 0)`,
});
