import { type RefObject, useCallback, useRef } from "react";

type Anchor = "bottom" | { readonly index: number; readonly offset: number };

/**
 * Keeps the turn that is being read at its height while the transcript is drawn in another shape:
 * `capture` before, `restore` once the new shape is laid out.
 */
export function useScrollAnchor(scroller: RefObject<HTMLElement | null>, atBottom: boolean) {
  const anchor = useRef<Anchor | null>(null);
  const isAtBottom = useRef(atBottom);
  isAtBottom.current = atBottom;

  const capture = useCallback(() => {
    if (scroller.current)
      anchor.current = isAtBottom.current ? "bottom" : readAnchor(scroller.current);
  }, [scroller]);

  const restore = useCallback(() => {
    const kept = anchor.current;
    if (!kept) return;
    const apply = () => scroller.current && applyAnchor(scroller.current, kept);
    apply();
    // Pictures and code find their heights a moment later.
    requestAnimationFrame(apply);
    anchor.current = null;
  }, [scroller]);

  return { capture, restore };
}

const turnsOf = (scroller: HTMLElement) => [
  ...(scroller.querySelector("[data-transcript-turns]")?.children ?? []),
];

function readAnchor(scroller: HTMLElement): Anchor | null {
  const { top } = scroller.getBoundingClientRect();
  const boxes = turnsOf(scroller).map((turn) => turn.getBoundingClientRect());
  const below = boxes.findIndex((box) => box.top >= top);
  const index = below < 0 ? boxes.findIndex((box) => box.bottom > top) : below;
  const box = boxes[index];
  return box ? { index, offset: box.top - top } : null;
}

function applyAnchor(scroller: HTMLElement, anchor: Anchor): void {
  if (anchor === "bottom") {
    scroller.scrollTop = scroller.scrollHeight;
    return;
  }
  const turn = turnsOf(scroller)[anchor.index];
  if (!turn) return;
  const offset = turn.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
  scroller.scrollTop += offset - anchor.offset;
}
