/*
 * Wraps the plan and offers a comment button under whatever passage is selected in it. Releasing
 * the pointer or a key reads the document's selection into `selected`, the button turns `text`
 * from null into an empty string, and that opens the form. Adding hands the quote and the note to
 * `planComments` under the session's id. While the form is open the selection is no longer
 * followed, so the quote stays the one the person began with.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import { planComments } from "../../conversation/asks/plan-comments.ts";
import { Button } from "../../kit/button.tsx";
import { TextArea } from "../../kit/text-area.tsx";

const formWidth = 280;

interface Selected {
  readonly quote: string;
  readonly left: number;
  readonly top: number;
}

function selectionIn(plan: HTMLElement): Selected | null {
  const selection = document.getSelection();
  if (!selection || selection.isCollapsed) return null;
  // Both ends have to lie inside the plan; a selection that runs out of it is refused.
  if (!plan.contains(selection.anchorNode) || !plan.contains(selection.focusNode)) return null;
  // Line breaks and indentation between blocks become single spaces, and a selection of nothing
  // but whitespace yields null.
  const quote = selection.toString().replace(/\s+/g, " ").trim();
  if (!quote) return null;
  const range = selection.getRangeAt(0).getBoundingClientRect();
  const frame = plan.getBoundingClientRect();
  // Keeps the form within the frame: in one 600 wide, a passage starting at 500 gets 320. In a
  // frame narrower than the form the limit is negative, and 0 wins.
  const left = Math.max(0, Math.min(range.left - frame.left, frame.width - formWidth));
  return { quote, left, top: range.bottom - frame.top + 6 };
}

/** Lets the person note something on any passage of the plan within it. */
export function PlanSelectionCommenter({
  sessionId,
  children,
}: {
  sessionId: string;
  children: ReactNode;
}) {
  const plan = useRef<HTMLDivElement>(null);
  const [selected, setSelected] = useState<Selected | null>(null);
  // Null means that no form is open, while an empty string is an open form with nothing typed.
  const [text, setText] = useState<string | null>(null);
  const isWriting = text !== null;

  useEffect(() => {
    const onChange = () => {
      // Focusing the text area can collapse the document's selection, so a collapse clears the
      // passage only while nothing is being written.
      if (!isWriting && document.getSelection()?.isCollapsed) setSelected(null);
    };
    document.addEventListener("selectionchange", onChange);
    return () => document.removeEventListener("selectionchange", onChange);
  }, [isWriting]);

  const look = () => {
    if (plan.current && !isWriting) setSelected(selectionIn(plan.current));
  };
  const close = () => {
    setText(null);
    setSelected(null);
  };
  const add = () => {
    // The same check disables the button; it repeats here so that a blank note is never added.
    if (!selected || !text?.trim()) return;
    planComments.add(sessionId, selected.quote, text.trim());
    close();
    document.getSelection()?.removeAllRanges();
  };
  return (
    <div className="relative">
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only looks at what is selected */}
      <div ref={plan} onPointerUp={look} onKeyUp={look} className="select-text">
        {children}
      </div>
      {selected && (
        <div style={{ left: selected.left, top: selected.top }} className="absolute z-1">
          {isWriting ? (
            <div
              style={{ width: formWidth }}
              className="flex flex-col gap-2 rounded-lg border bg-surface p-2 shadow-raised"
            >
              <TextArea
                autoFocus
                rows={3}
                maxLength={600}
                aria-label="Your comment"
                placeholder="What should change here?"
                value={text}
                onChange={(event) => setText(event.target.value)}
                onKeyDown={(event) => {
                  if (event.key !== "Escape") return;
                  // Keeps this Escape from handlers further up, which could otherwise react to it
                  // as well.
                  event.stopPropagation();
                  close();
                }}
              />
              <div className="flex justify-end gap-1.5">
                <Button size="sm" onClick={close}>
                  Cancel
                </Button>
                <Button size="sm" variant="primary" disabled={!text.trim()} onClick={add}>
                  Add comment
                </Button>
              </div>
            </div>
          ) : (
            <Button
              size="sm"
              onPointerDown={(event) => event.preventDefault()}
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => setText("")}
            >
              Comment
            </Button>
          )}
        </div>
      )}
    </div>
  );
}
