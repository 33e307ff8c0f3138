import { useCallback, useLayoutEffect, useRef, useState } from "react";

/** Scroll events of our own smooth scrolling don't mean that the person scrolls away. */
const SMOOTH_FOLLOW_MS = 700;
const bottomSlack = 32;

/** Keeps a scroller at its newest output until the person scrolls up to read. */
export function useStickToBottom(dependency: unknown) {
  const ref = useRef<HTMLDivElement>(null);
  const smoothUntil = useRef(0);
  const [atBottom, setAtBottom] = useState(true);

  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever changed may have made the content longer
  useLayoutEffect(() => {
    const scroller = ref.current;
    if (!scroller || !atBottom) return;
    const behavior = Date.now() < smoothUntil.current ? "smooth" : "instant";
    scroller.scrollTo({ top: scroller.scrollHeight, behavior });
  }, [dependency, atBottom]);

  const follow = useCallback(() => setAtBottom(true), []);
  const followSmooth = useCallback(() => {
    smoothUntil.current = Date.now() + SMOOTH_FOLLOW_MS;
    setAtBottom(true);
    ref.current?.scrollTo({ top: ref.current.scrollHeight, behavior: "smooth" });
  }, []);
  const onScroll = useCallback(() => {
    const scroller = ref.current;
    if (!scroller || Date.now() < smoothUntil.current) return;
    const { scrollHeight, scrollTop, clientHeight } = scroller;
    setAtBottom(scrollHeight - scrollTop - clientHeight < bottomSlack);
  }, []);

  return { ref, atBottom, follow, followSmooth, onScroll };
}
