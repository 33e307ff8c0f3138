/*
 * Turns pointer events into splitter values. Pressing records a drag in a ref, moving updates its
 * pending value and asks for a preview in the next frame, and any ending goes through `end`, which
 * clears the drag first. As the drag lives in a ref, it outlasts renders and causes none. The
 * returned handlers are to be spread on the splitter element, which captures the pointer.
 */
import { type PointerEvent, useRef } from "react";
import { clampSplitter, type SplitterRange } from "./splitter-value.ts";

interface SplitterDragOptions extends SplitterRange {
  measure: () => number;
  onPreview?: (value: number) => void;
  onCommit: (value: number) => void;
}

/**
 * `start` and `length` are in pixels, `startValue` and `pending` are shares. `frame` is the id of
 * the awaited preview, with 0 for none.
 */
interface Drag {
  start: number;
  startValue: number;
  length: number;
  pending: number;
  frame: number;
}

/** The pointer's part of a splitter: previews once a frame, and one commit at the end. */
export function useSplitterDrag(options: SplitterDragOptions) {
  const { value, min, max, orientation, measure, onPreview, onCommit } = options;
  const drag = useRef<Drag | null>(null);
  const coordinate = (event: PointerEvent) =>
    orientation === "vertical" ? event.clientX : event.clientY;

  const end = (event: PointerEvent<HTMLElement>, commits: boolean) => {
    const ended = drag.current;
    if (!ended) return;
    // Letting go of the pointer also tells that its capture was lost: only the first end counts.
    drag.current = null;
    // A preview still waiting would otherwise run after the commit and lay out over it.
    cancelAnimationFrame(ended.frame);
    delete document.documentElement.dataset.resizing;
    if (event.currentTarget.hasPointerCapture(event.pointerId))
      event.currentTarget.releasePointerCapture(event.pointerId);
    // A drag that ends where it began stores nothing; the preview puts the panes back, as it does
    // after a cancel.
    if (commits && ended.pending !== ended.startValue) onCommit(ended.pending);
    else onPreview?.(ended.startValue);
  };

  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      // Only the main button drags; without a drag in the ref, later moves and ends do nothing.
      if (event.button !== 0) return;
      event.preventDefault();
      // Keeps moves coming to this element when the pointer leaves its narrow strip.
      event.currentTarget.setPointerCapture(event.pointerId);
      event.currentTarget.focus({ preventScroll: true });
      // At least 1, since moves are divided by it.
      const length = Math.max(1, measure());
      drag.current = {
        start: coordinate(event),
        startValue: value,
        length,
        pending: value,
        frame: 0,
      };
      document.documentElement.dataset.resizing = orientation;
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      const current = drag.current;
      if (!current) return;
      // Counted from the start, so rounding doesn't pile up: from 0.3, moving 100px over a length
      // of 1000 gives 0.4, before the limits.
      const moved = (coordinate(event) - current.start) / current.length;
      current.pending = clampSplitter(current.startValue + moved, min, max);
      // Several moves within one frame leave a single preview, which reads the latest `pending`.
      cancelAnimationFrame(current.frame);
      current.frame = requestAnimationFrame(() => onPreview?.(current.pending));
    },
    onPointerUp: (event: PointerEvent<HTMLElement>) => end(event, true),
    onLostPointerCapture: (event: PointerEvent<HTMLElement>) => end(event, true),
    // The browser took the pointer away, so the start value is previewed again and nothing is
    // committed.
    onPointerCancel: (event: PointerEvent<HTMLElement>) => end(event, false),
  };
}
