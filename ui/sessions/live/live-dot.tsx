/*
 * A pulsing dot for the eye alone: it is hidden from screen readers, so text beside it has to
 * carry the meaning.
 */
import { classNames } from "../../kit/class-names.ts";
import { reducedMotionClass } from "../../kit/motion-classes.ts";

export const LiveDot = () => (
  <span
    aria-hidden
    className={classNames(
      "size-2 shrink-0 animate-pulse rounded-full bg-accent",
      reducedMotionClass,
    )}
  />
);
