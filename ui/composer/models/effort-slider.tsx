/*
 * Draws a slider with one stop per level and turns pointer and keys into level changes. The chosen
 * value belongs to the parent; the only state here is the drag, which overrides the value while it
 * lasts. Pressing and moving run `follow`, which finds the nearest stop and reports it as a
 * preview, and releasing runs `end`, which commits it. Keys commit straight away without a
 * preview.
 */
import type { Effort } from "@velmora/protocol/models";
import { type KeyboardEvent, type PointerEvent, type ReactNode, useState } from "react";
import { useReducedMotion } from "../../client/use-reduced-motion.ts";
import { classNames } from "../../kit/class-names.ts";

/** Half of the thumb: its middle stays over the track. */
const effortSliderInset = 8;

export interface EffortSliderProps {
  levels: readonly Effort[];
  value: Effort;
  label: (level: Effort) => string;
  recommended: Effort | undefined;
  /** While the thumb is dragged; null at the end. */
  onPreview: (level: Effort | null) => void;
  /**
   * Called only when the new stop differs from the current one.
   */
  onCommit: (level: Effort) => void;
  /** Drawn inside the track, given whether the slider is at its end. */
  overlay?: ((isAtEnd: boolean) => ReactNode) | undefined;
}

/** One stop for each level, from faster to smarter. */
export function EffortSlider(props: EffortSliderProps) {
  const { levels, value, label, recommended, onPreview, onCommit, overlay } = props;
  // `index` is the stop nearest to the pointer, and `lean` the pixels by which the thumb is drawn
  // towards the pointer from there.
  const [drag, setDrag] = useState<{ index: number; lean: number } | null>(null);
  const hasReducedMotion = useReducedMotion();
  const last = levels.length - 1;
  // A value that isn't among the levels is drawn at the first stop.
  const valueIndex = Math.max(0, levels.indexOf(value));
  const index = drag?.index ?? valueIndex;
  const shown = levels[index] ?? value;
  // A single level has `last` 0 and stays at the start instead of dividing by zero.
  const percent = (at: number) => (last > 0 ? (at / last) * 100 : 0);
  // Keeps the thumb's middle half a thumb away from both ends. In a track 216px wide with five
  // levels, index 1 lies at 8 + 200 * 0.25 = 58px.
  const place = (at: number) =>
    `calc(${effortSliderInset}px + (100% - ${2 * effortSliderInset}px) * ${percent(at) / 100})`;

  // Reverses `place`. In the same track, a pointer 118px from the left gives (118 - 8) / 200 * 4 =
  // 2.2, so the nearest stop is 2 and `past` is 0.2. The width is at least 1, so a very narrow box
  // can't cause a division by zero.
  const follow = (event: PointerEvent<HTMLElement>) => {
    const box = event.currentTarget.getBoundingClientRect();
    const width = Math.max(1, box.width - 2 * effortSliderInset);
    const raw = ((event.clientX - box.left - effortSliderInset) / width) * last;
    const nearest = Math.min(last, Math.max(0, Math.round(raw)));
    const past = raw - nearest;
    const stop = width / Math.max(last, 1);
    // The thumb gives way a little towards the pointer but never by more than 12% of the distance
    // between stops. With stops 50px apart and `past` at 0.2 that makes about 4.87px, rounded to
    // the nearest half pixel: 5. The limit there is 6px, however far the pointer goes beyond an
    // end.
    const lean = hasReducedMotion
      ? 0
      : Math.round(Math.sign(past) * 0.12 * (1 - Math.exp(-Math.abs(past) / 0.12)) * stop * 2) / 2;
    setDrag({ index: nearest, lean });
    onPreview(levels[nearest] ?? null);
  };
  // A cancelled pointer, or a release on the stop where the value already is, commits nothing. The
  // preview is cleared in either case, so the parent returns to its own value.
  const end = (commits: boolean) => {
    const chosen = levels[index];
    if (commits && drag && chosen && index !== valueIndex) onCommit(chosen);
    setDrag(null);
    onPreview(null);
  };
  // At either end the next index equals the current one: nothing is committed, but the key is
  // still kept from scrolling the page.
  const onKeyDown = (event: KeyboardEvent) => {
    const next = sliderKeyIndex(event.key, valueIndex, last);
    if (next === null) return;
    event.preventDefault();
    const chosen = levels[next];
    if (chosen && next !== valueIndex) onCommit(chosen);
  };

  // Off during a drag, where a transition would make the thumb lag behind the pointer.
  const moves = !drag && !hasReducedMotion && "transition-[left,width] duration-150";
  // With -1 no stop is drawn taller and the label below is left out.
  const recommendedIndex = recommended ? levels.indexOf(recommended) : -1;
  return (
    <div className="select-none">
      <div
        role="slider"
        tabIndex={0}
        aria-label="Effort"
        aria-valuemin={0}
        aria-valuemax={last}
        aria-valuenow={index}
        aria-valuetext={label(shown) + (shown === recommended ? " (Recommended)" : "")}
        onKeyDown={onKeyDown}
        onPointerDown={(event) => {
          // Other buttons and further fingers don't start a drag. The capture below keeps moves
          // and the release coming here when the pointer leaves the track, so a drag doesn't get
          // stuck.
          if (event.button !== 0 || !event.isPrimary) return;
          event.currentTarget.setPointerCapture(event.pointerId);
          event.currentTarget.focus({ preventScroll: true });
          follow(event);
        }}
        onPointerMove={(event) => drag && follow(event)}
        onPointerUp={() => end(true)}
        onPointerCancel={() => end(false)}
        onPointerLeave={() => !drag && onPreview(null)}
        className="relative h-7 touch-none rounded-md"
      >
        <span className="absolute inset-x-0 top-1/2 h-4 -translate-y-1/2 overflow-hidden rounded-full bg-progress-track">
          <span
            style={{ width: place(index) }}
            className={classNames("block h-full bg-slider-fill/35", moves)}
          />
          {overlay?.(index === last)}
        </span>
        {levels.map((level, at) => (
          <span
            key={level}
            style={{ left: place(at) }}
            className={classNames(
              "absolute top-1/2 w-[3px] -translate-x-1/2 -translate-y-1/2 rounded-full bg-slider-stop",
              at === recommendedIndex ? "h-[9px]" : "h-[3px]",
            )}
          />
        ))}
        <span
          style={{
            left: place(index),
            transform: `translate(calc(-50% + ${drag?.lean ?? 0}px), -50%) scale(${drag ? 1.12 : 1})`,
          }}
          className={classNames(
            "absolute top-1/2 size-4 rounded-full bg-surface shadow-raised ring-1 ring-stronger",
            moves,
          )}
        />
      </div>
      {recommendedIndex >= 0 && (
        <div className="relative h-4">
          <span
            style={{ left: `clamp(34px, ${place(recommendedIndex)}, calc(100% - 34px))` }}
            className={classNames(
              "absolute -translate-x-1/2 text-xs",
              index === recommendedIndex ? "text-primary" : "text-muted",
            )}
          >
            Recommended
          </span>
        </div>
      )}
    </div>
  );
}

/** Where a key leads; null for keys that aren't the slider's. */
export function sliderKeyIndex(key: string, index: number, last: number): number | null {
  // Steps stop at the ends: ArrowRight at index 4 of 4 returns 4, not null, so the caller still
  // treats the key as the slider's.
  if (key === "ArrowLeft" || key === "ArrowDown") return Math.max(0, index - 1);
  if (key === "ArrowRight" || key === "ArrowUp") return Math.min(last, index + 1);
  if (key === "Home" || key === "PageDown") return 0;
  return key === "End" || key === "PageUp" ? last : null;
}
