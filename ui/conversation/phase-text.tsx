import { classNames } from "../kit/class-names.ts";
import { reducedMotionClass } from "../kit/motion-classes.ts";

/** Each new text comes in anew, so that a change is noticed at the edge of one's view. */
export function PhaseText({ text }: { text: string }) {
  return (
    <span key={text} className={classNames("animate-phase-in", reducedMotionClass)}>
      {text}…
    </span>
  );
}
