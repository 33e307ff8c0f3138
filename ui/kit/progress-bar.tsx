/*
 * Draws a horizontal bar whose filled part is as wide as the given share.
 */
import type { ComponentProps } from "react";
import { classNames } from "./class-names.ts";
import { clampFraction, progressAttributes } from "./fraction.ts";

export interface ProgressBarProps extends ComponentProps<"div"> {
  /** The share that is done, from 0 to 1. */
  value: number;
  tone?: "default" | "warning" | "danger";
}

const fills = { default: "bg-interactive", warning: "bg-warning", danger: "bg-danger" };

export function ProgressBar({ value, tone = "default", className, ...rest }: ProgressBarProps) {
  // The attributes and the width use this one number, so what is announced matches what is drawn:
  // 0.25 becomes a width of 25%. Attributes in `rest` come later and can replace the announced
  // ones.
  const fraction = clampFraction(value);
  return (
    <div
      {...progressAttributes(fraction)}
      {...rest}
      className={classNames("h-1 overflow-hidden rounded-full bg-progress-track", className)}
    >
      <div
        style={{ width: `${fraction * 100}%` }}
        className={classNames(
          "h-full rounded-full transition-[width,background-color] duration-200",
          fills[tone],
        )}
      />
    </div>
  );
}
