/*
 * Draws the mark as a single path in the current text colour, with see-through holes.
 */
import { classNames } from "./class-names.ts";

const palette =
  "M12 2a10 10 0 1 0 3.2 19.47c1.62-.54 1.9-2.5.86-3.7a2.55 2.55 0 0 1 1.93-4.22h2.05c1.1 0 1.96-.9 1.96-2A10 10 0 0 0 12 2Z";
/**
 * Each hole starts with an absolute move and closes itself, so the strings can be joined. The
 * even-odd rule leaves them empty inside the outline.
 */
const holes = [
  "M8.6 10.7a1.7 1.7 0 1 0-3.4 0 1.7 1.7 0 0 0 3.4 0Z",
  "M12.5 6.6a1.7 1.7 0 1 0-3.4 0 1.7 1.7 0 0 0 3.4 0Z",
  "M18.1 8.2a1.7 1.7 0 1 0-3.4 0 1.7 1.7 0 0 0 3.4 0Z",
];

/** The app's mark; its size comes from the caller. */
export function AppMark({ className }: { className?: string }) {
  return (
    <svg
      aria-hidden
      viewBox="0 0 24 24"
      fill="currentColor"
      className={classNames("size-6 shrink-0 text-brand-mark", className)}
    >
      <path fillRule="evenodd" d={palette + holes.join("")} />
    </svg>
  );
}
