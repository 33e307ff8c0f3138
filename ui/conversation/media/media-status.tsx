import type { ImageProgress } from "@velmora/protocol/images";
import { classNames } from "../../kit/class-names.ts";
import { reducedMotionClass } from "../../kit/motion-classes.ts";

interface Props {
  phase: ImageProgress["phase"] | undefined;
  text: string;
}

/** How a job gets on. Screen readers are told of its end only. */
export function MediaStatus({ phase, text }: Props) {
  return (
    <p
      key={phase}
      aria-live="off"
      className={classNames(
        "animate-phase-in truncate text-sm text-muted tabular-nums",
        reducedMotionClass,
      )}
    >
      {text}
    </p>
  );
}
