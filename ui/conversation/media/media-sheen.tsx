import { classNames } from "../../kit/class-names.ts";
import { reducedMotionClass } from "../../kit/motion-classes.ts";

/** Light that passes over the place of what is being made. */
export function MediaSheen() {
  return (
    <span aria-hidden className="pointer-events-none absolute inset-0 overflow-hidden">
      <span
        className={classNames(
          "absolute inset-0 -translate-x-full animate-sheen bg-linear-to-r from-transparent via-fill-ghost-selected to-transparent",
          reducedMotionClass,
        )}
      />
    </span>
  );
}
