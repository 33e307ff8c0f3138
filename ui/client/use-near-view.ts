import { useLayoutEffect, useRef, useState } from "react";

/**
 * Whether an element is in view, or at most so many pixels above or below it: what is far away needn't be
 * drawn or loaded. Give the element the `ref`.
 */
export function useNearView<Element extends HTMLElement = HTMLDivElement>(margin: number) {
  const ref = useRef<Element>(null);
  const [isNear, setIsNear] = useState(false);
  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;
    // Before the first frame, so that nothing flashes up.
    const { top, bottom } = element.getBoundingClientRect();
    setIsNear(bottom > -margin && top < innerHeight + margin);
    const observer = new IntersectionObserver(
      (entries) => {
        // A busy page hears of several changes at once, the newest last.
        const isNow = entries.at(-1)?.isIntersecting ?? false;
        // Whoever is in the middle of it, with a key or in a menu, stays there.
        if (isNow || !element.contains(document.activeElement)) setIsNear(isNow);
      },
      // A margin only counts at the edge of what scrolls.
      { root: scrollerOf(element), rootMargin: `${margin}px 0px` },
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, [margin]);
  return { ref, isNear };
}

function scrollerOf(element: HTMLElement): HTMLElement | null {
  const parent = element.parentElement;
  if (!parent || parent === document.body) return null;
  return /auto|scroll/.test(getComputedStyle(parent).overflowY) ? parent : scrollerOf(parent);
}
