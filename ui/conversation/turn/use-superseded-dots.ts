import { type RefObject, useEffect } from "react";

/** Of all moving dots in the transcript only the lowest counts; the others are marked as old. */
export function useSupersededDots(container: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = container.current;
    if (!element) return;
    let frame = 0;
    const mark = () => {
      frame = 0;
      const dots = [...element.querySelectorAll("[data-thinking-dots]")];
      for (const each of dots) each.toggleAttribute("data-superseded", each !== dots.at(-1));
    };
    const observer = new MutationObserver(() => {
      frame ||= requestAnimationFrame(mark);
    });
    observer.observe(element, { childList: true, subtree: true });
    mark();
    return () => {
      observer.disconnect();
      cancelAnimationFrame(frame);
    };
  }, [container]);
}
