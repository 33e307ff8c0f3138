import { classNames } from "../../../kit/class-names.ts";
import { reducedMotionClass } from "../../../kit/motion-classes.ts";
import type { PreviewFrame } from "./use-preview-frames.ts";

interface Props {
  frames: readonly PreviewFrame[];
  /** In pixels. */
  blur: number;
}

/** A picture in the making, which gets sharper; each look fades in over the one before. */
export function PreviewFrames({ frames, blur }: Props) {
  return (
    <span
      aria-hidden
      // Blurred edges let the ground through: they stay outside the cell.
      style={{ filter: `blur(${blur}px)`, scale: 1 + blur * 0.006 }}
      className="absolute inset-0 transition-[filter,scale] duration-700"
    >
      {frames.map(({ id, mime, data }) => (
        <img
          key={id}
          src={`data:${mime};base64,${data}`}
          alt=""
          className={classNames(
            "absolute inset-0 size-full animate-phase-in object-cover [animation-duration:420ms]",
            reducedMotionClass,
          )}
        />
      ))}
    </span>
  );
}
