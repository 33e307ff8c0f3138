import { startTransition, useCallback, useEffect, useRef, useState } from "react";

/** The newest turns, which is what people open a conversation for. */
const DRAWN_AT_ONCE = 24;
/** How near a turn comes to what is in view before it is drawn. */
const NEAR = "1200px 0px";

/**
 * Which turns are drawn in full: the last ones at once, the others when they come near, and then for good.
 * `watch` is the ref of those that wait, whose `data-turn` is their key.
 */
export function useDrawnTurns(count: number) {
  const [firstAtOnce] = useState(() => count - DRAWN_AT_ONCE);
  const [near, setNear] = useState<ReadonlySet<string>>(() => new Set());
  const observer = useRef<IntersectionObserver | null>(null);
  useEffect(
    () => () => {
      observer.current?.disconnect();
      observer.current = null;
    },
    [],
  );
  const watch = useCallback((element: HTMLElement) => {
    const root = element.closest("[data-transcript-turns]")?.parentElement ?? null;
    observer.current ??= new IntersectionObserver(
      (entries) => {
        const keys = entries.flatMap(({ isIntersecting, target }) => {
          const key = target instanceof HTMLElement ? target.dataset.turn : undefined;
          return isIntersecting && key ? [key] : [];
        });
        // In pieces between frames: whoever scrolls sees the text meanwhile.
        if (keys.length > 0)
          startTransition(() => setNear((before) => new Set([...before, ...keys])));
      },
      { root, rootMargin: NEAR },
    );
    observer.current.observe(element);
    return () => observer.current?.unobserve(element);
  }, []);
  return { watch, isDrawn: (index: number, key: string) => index >= firstAtOnce || near.has(key) };
}
