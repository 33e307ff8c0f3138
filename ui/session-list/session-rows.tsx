import type { SessionSummary } from "@velmora/protocol/domain";
import { type ReactNode, useLayoutEffect, useRef, useState } from "react";

/** Enough to fill a window, few enough to be drawn within a frame. */
const BLOCK = 20;
/** How far beyond the window's edges rows are ready, in pixels. */
const MARGIN = 500;

export interface SessionRowsProps {
  sessions: readonly SessionSummary[];
  /** Draws one. */
  children: (session: SessionSummary) => ReactNode;
}

/** The rows of a section. Those far from what is in view only keep their place. */
export function SessionRows({ sessions, children }: SessionRowsProps) {
  const blocks = Math.ceil(sessions.length / BLOCK);
  return Array.from({ length: blocks }, (_, index) => {
    const held = sessions.slice(index * BLOCK, (index + 1) * BLOCK);
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a block is a place in the list, whatever stands there.
      <Block key={index} rows={held.length}>
        {() => held.map(children)}
      </Block>
    );
  });
}

function Block({ rows, children }: { rows: number; children: () => ReactNode }) {
  const place = useRef<HTMLDivElement>(null);
  const [isNear, setIsNear] = useState(false);
  useLayoutEffect(() => {
    const element = place.current;
    if (!element) return;
    // Before the first frame, so that nothing flashes up.
    const { top, bottom } = element.getBoundingClientRect();
    setIsNear(bottom > -MARGIN && top < innerHeight + MARGIN);
    const observer = new IntersectionObserver(
      ([entry]) => {
        // Whoever is in the middle of it, with a key or in a menu, stays there.
        if (entry?.isIntersecting || !element.contains(document.activeElement)) {
          setIsNear(entry?.isIntersecting ?? false);
        }
      },
      { root: element.closest("[data-session-scroller]"), rootMargin: `${MARGIN}px 0px` },
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return (
    <div ref={place} style={{ minHeight: `${rows * 2}rem` }}>
      {isNear && children()}
    </div>
  );
}
