import { useState } from "react";

/** The entry to show: also while the viewer closes, when its owner names none any more. */
export function useShownEntry(index: number | null, count: number): number {
  const [last, setLast] = useState(0);
  if (index !== null && index !== last) setLast(index);
  return Math.max(0, Math.min(index ?? last, count - 1));
}
