/*
 * Draws a list of heights as a row of equally wide bars, hidden from screen readers. A bar is at
 * least 8% high, so silence can still be seen: 0.05 becomes 8%, 0.5 becomes 50%.
 */
import { memo } from "react";
import { classNames } from "../../../kit/class-names.ts";

interface Props {
  heights: readonly number[];
  /** Their colour, as a class. */
  className: string;
}

/**
 * The memo compares `heights` by reference, so an array changed in place would not be drawn.
 */
export const WaveformBars = memo(function WaveformBars({ heights, className }: Props) {
  return (
    <span aria-hidden className="flex size-full items-center gap-[1.5px]">
      {heights.map((height, at) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
          key={at}
          style={{ height: `${Math.max(8, height * 100)}%` }}
          className={classNames(
            "min-w-0 flex-1 rounded-full transition-[height] duration-500",
            className,
          )}
        />
      ))}
    </span>
  );
});
