import { useLayoutEffect, useRef } from "react";

/**
 * Lays the thumb of a segmented control behind the chosen segment, measured before paint. Its first
 * place isn't animated: `data-ready`, which allows that, comes only afterwards.
 */
export function useSegmentThumb(selectedIndex: number, items: readonly unknown[]) {
  const groupRef = useRef<HTMLDivElement>(null);
  const thumbRef = useRef<HTMLSpanElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: other items have other widths
  useLayoutEffect(() => {
    const group = groupRef.current;
    const thumb = thumbRef.current;
    if (!group || !thumb) return;

    const place = () => {
      const segment = group.querySelectorAll<HTMLElement>("[data-segment]")[selectedIndex];
      thumb.hidden = !segment;
      if (!segment) {
        delete thumb.dataset.ready;
        return;
      }
      thumb.style.width = `${segment.offsetWidth}px`;
      thumb.style.translate = `${segment.offsetLeft}px`;
      if (thumb.dataset.ready !== undefined) return;
      // Reading the layout settles the first place before transitions are allowed.
      thumb.getBoundingClientRect();
      thumb.dataset.ready = "";
    };

    place();
    if (typeof ResizeObserver === "undefined") return;
    const observer = new ResizeObserver(place);
    observer.observe(group);
    return () => observer.disconnect();
  }, [selectedIndex, items]);

  return { groupRef, thumbRef };
}
