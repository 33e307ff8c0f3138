/** A sound and the place that is kept for one look alike, so that nothing jumps when it is there. */
export const soundFrameClass =
  "relative flex items-center gap-3 overflow-hidden rounded-lg border bg-surface px-3 py-2.5";
