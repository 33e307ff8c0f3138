/*
 * Draws a turning arc over a faint ring in the current text colour, as a named status or as
 * decoration.
 */
import { classNames } from "./class-names.ts";
import { reducedMotionClass } from "./motion-classes.ts";

export interface SpinnerProps {
  size?: "sm" | "md" | "lg";
  /** What is being waited for; without it the drawing is decoration. */
  label?: string;
  className?: string;
}

/**
 * Drawn in a 16-unit box, the strokes grow with the size: at `md`, 1.5 units become 1.5 × 20 / 16
 * = 1.875 pixels.
 */
const pixels = { sm: 16, md: 20, lg: 24 };

/**
 * An empty `label` counts as none and hides the whole span from screen readers. The svg is hidden
 * either way, so a name is told once, by the span.
 */
export function Spinner({ size = "sm", label, className }: SpinnerProps) {
  return (
    <span
      {...(label ? { role: "status", "aria-label": label } : { "aria-hidden": true })}
      className={classNames("inline-flex shrink-0", className)}
    >
      <svg
        aria-hidden
        viewBox="0 0 16 16"
        width={pixels[size]}
        height={pixels[size]}
        fill="none"
        stroke="currentColor"
        strokeWidth="1.5"
        className={classNames("animate-spin", reducedMotionClass)}
      >
        <circle cx="8" cy="8" r="6.25" opacity="0.25" />
        <path d="M14.25 8A6.25 6.25 0 0 0 8 1.75" strokeLinecap="round" />
      </svg>
    </span>
  );
}
