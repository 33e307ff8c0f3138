/*
 * Draws a small ring filled in proportion to a share, with a colour that follows from the share
 * itself.
 */
import type { ComponentProps } from "react";
import { classNames } from "./class-names.ts";
import { clampFraction, fractionTone, progressAttributes } from "./fraction.ts";

export interface ProgressRingProps extends ComponentProps<"span"> {
  /** The share that is used, from 0 to 1; above three quarters it warns. */
  value: number;
}

const tones = { muted: "text-muted", warning: "text-warning-text", danger: "text-danger-text" };
/**
 * The length of a circle of radius 6, about 37.7; it must change along with `r` below. One dash of
 * that length is shifted by the part not used: at 0.25 the offset is about 28.3, so about 9.4
 * stays visible. The svg is turned by -90 degrees because a circle's stroke starts at the right,
 * not the top.
 */
const circumference = 2 * Math.PI * 6;

export function ProgressRing({ value, className, ...rest }: ProgressRingProps) {
  const fraction = clampFraction(value);
  const tone = fractionTone(fraction);
  return (
    <span
      {...progressAttributes(fraction)}
      data-tone={tone}
      {...rest}
      className={classNames("inline-flex shrink-0", tones[tone], className)}
    >
      <svg
        aria-hidden
        viewBox="0 0 16 16"
        width="16"
        height="16"
        fill="none"
        stroke="currentColor"
        strokeWidth="2"
        className="-rotate-90"
      >
        <circle cx="8" cy="8" r="6" opacity="0.25" />
        <circle
          cx="8"
          cy="8"
          r="6"
          strokeDasharray={circumference}
          strokeDashoffset={circumference * (1 - fraction)}
          className="transition-[stroke-dashoffset] duration-200"
        />
      </svg>
    </span>
  );
}
