import { useEffect, useEffectEvent, useRef } from "react";

/** A press that lasts longer records only while it lasts. */
const HOLD_MS = 350;

/**
 * Tells when something that was held is let go: by the next of these events anywhere in the window.
 * Returns what to call when it is pressed.
 */
export function useHold(
  releases: readonly ("pointerup" | "pointercancel" | "keyup")[],
  onLetGo: () => void,
): () => void {
  const pressedAt = useRef<number | null>(null);
  const released = useEffectEvent(() => {
    const since = pressedAt.current;
    pressedAt.current = null;
    if (since !== null && performance.now() - since >= HOLD_MS) onLetGo();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: they never change
  useEffect(() => {
    const listener = () => released();
    for (const release of releases) window.addEventListener(release, listener);
    return () => {
      for (const release of releases) window.removeEventListener(release, listener);
    };
  }, []);
  return () => {
    pressedAt.current = performance.now();
  };
}
