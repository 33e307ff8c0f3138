import { classNames } from "./class-names.ts";
import { reducedMotionClass } from "./motion-classes.ts";

/** Keeps the place of what is loading; give it that thing's size: `<Skeleton className="h-8 w-40" />`. */
export function Skeleton({ className }: { className?: string }) {
  return (
    <span
      aria-hidden
      className={classNames(
        "block h-4 animate-pulse rounded-md bg-skeleton",
        reducedMotionClass,
        className,
      )}
    />
  );
}
