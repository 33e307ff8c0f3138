/*
 * Follows the text selection of the document and floats a button beside it while it lies inside
 * the container. One effect turns pointer, key, selection and scroll events into a `place` or
 * null, and rendering depends on that alone. `placeOfSelection` decides whether the selection
 * counts and where the button goes. A click hands over the text kept in `place`, then clears the
 * selection.
 */
import { Reply } from "lucide-react";
import { type RefObject, useEffect, useState } from "react";
import { Button } from "../kit/button.tsx";

/**
 * Also set as the button's real height, so that the reckoning of its place holds.
 */
const REPLY_BUTTON_HEIGHT = 36;
const REPLY_BUTTON_GAP = 8;

/** Where text can be selected without being meant as a quote. */
const notQuotable =
  'textarea, input, select, button, [contenteditable="true"], [role="menu"], [data-no-quote]';

/**
 * Left and top are viewport coordinates, as the button is fixed.
 */
interface Place {
  readonly text: string;
  readonly left: number;
  readonly top: number;
}

export interface QuoteSelectionProps {
  container: RefObject<HTMLElement | null>;
  onReply: (text: string) => void;
}

/** Offers "Reply" beside text that is selected in the transcript. */
export function QuoteSelection({ container, onReply }: QuoteSelectionProps) {
  const [place, setPlace] = useState<Place | null>(null);

  useEffect(() => {
    const listeners = new AbortController();
    const { signal } = listeners;
    // Read once per effect, so the ref has to be filled at mount; with null, no button appears.
    const scroller = container.current;
    let isDragging = false;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const update = () => setPlace(scroller && placeOfSelection(scroller));
    // Each call replaces the one that waits, so a burst of changes is measured once.
    const updateIn = (delay: number) => {
      clearTimeout(timer);
      timer = setTimeout(update, delay);
    };

    // While the pointer is down the button would run along with the growing selection, so
    // measuring waits for the release.
    const dragStarted = () => {
      isDragging = true;
    };
    const dragEnded = () => {
      isDragging = false;
      // Even a delay of 0 lets the browser finish with the release first, which may itself clear
      // the selection.
      updateIn(0);
    };
    const selectionChanged = () => {
      if (document.getSelection()?.isCollapsed ?? true) {
        clearTimeout(timer);
        // Selecting by keyboard has no release to wait for, so a pause of 150 ms stands in for it.
        setPlace(null);
      } else if (!isDragging) updateIn(150);
    };
    const keyPressed = ({ key }: KeyboardEvent) => {
      if (key === "Escape") setPlace(null);
    };
    document.addEventListener("pointerdown", dragStarted, { signal });
    document.addEventListener("pointerup", dragEnded, { signal });
    document.addEventListener("selectionchange", selectionChanged, { signal });
    document.addEventListener("keydown", keyPressed, { signal });
    // The text moves under a fixed button, so its place is measured anew on scrolling.
    scroller?.addEventListener("scroll", update, { signal, passive: true });
    return () => {
      listeners.abort();
      clearTimeout(timer);
    };
  }, [container]);

  if (!place) return null;
  return (
    <Button
      floating
      leadingIcon={Reply}
      aria-label="Reply to the selected text"
      // The selection would be gone before the click.
      onPointerDown={(event) => event.preventDefault()}
      onClick={() => {
        onReply(place.text);
        document.getSelection()?.removeAllRanges();
        setPlace(null);
      }}
      style={{ left: place.left, top: place.top, height: REPLY_BUTTON_HEIGHT }}
      className="fixed z-(--vm-layout-z-popover)"
    >
      Reply
    </Button>
  );
}

function placeOfSelection(container: HTMLElement): Place | null {
  const selection = document.getSelection();
  if (!selection || selection.isCollapsed || !selection.rangeCount) return null;
  const range = selection.getRangeAt(0);
  // Within a single paragraph this is often a text node, which has no `closest`. A selection that
  // reaches out of the container has its common ancestor outside and is turned down below.
  const node = range.commonAncestorContainer;
  const element = node instanceof Element ? node : node.parentElement;
  const text = selection.toString().trim();
  if (!container.contains(node) || element?.closest(notQuotable) || !text) return null;

  const boxes = range.getClientRects();
  const first = boxes[0] ?? range.getBoundingClientRect();
  const last = boxes[boxes.length - 1] ?? first;
  const above = first.top - REPLY_BUTTON_HEIGHT - REPLY_BUTTON_GAP;
  // With the container's top at 50, a line at 100 puts the button at 56, which fits; a line at 90
  // gives 46, less than 54, so it goes below the last line.
  const fitsAbove = above >= container.getBoundingClientRect().top + 4;
  // In a window 1000 wide, left stays between 8 and 880, which keeps 120 for the button.
  return {
    text,
    left: Math.max(8, Math.min(first.left, window.innerWidth - 120)),
    top: fitsAbove ? above : last.bottom + REPLY_BUTTON_GAP,
  };
}
