/*
 * Frames a question put to the person: a warning if there is one, the title with its action, then
 * whatever the caller passes as children. One ref to the section serves two ends: the keyboard
 * hook uses it to tell whether a digit or letter was pressed inside the card, and the layout
 * effect uses it to take the focus on mounting and give it back on unmounting. When docked, the
 * card leaves out its own border and background.
 */
import { TriangleAlert } from "lucide-react";
import { createContext, type ReactNode, useContext, useId, useLayoutEffect, useRef } from "react";
import { isNarrow } from "../../client/narrow-window.ts";
import { classNames } from "../../kit/class-names.ts";
import { Icon } from "../../kit/icon.tsx";
import { type AskKeys, useAskKeyboard } from "./ask-keyboard.ts";

/** The card stands in the message box, whose frame it shares. */
export const AskDockedContext = createContext(false);

export interface AskCardProps {
  title: string;
  warning?: string | undefined;
  /** At the title's right. */
  action?: ReactNode;
  /**
   * Left out, it becomes an empty object: the listener is still there but finds nothing to run,
   * and the key goes on to the rest of the page.
   */
  keys?: AskKeys;
  children: ReactNode;
}

/** The frame of everything that the agent asks of the person. */
export function AskCard({ title, warning, action, keys = {}, children }: AskCardProps) {
  const isDocked = useContext(AskDockedContext);
  const card = useRef<HTMLElement>(null);
  const titleId = useId();
  useAskKeyboard(card, keys);

  useLayoutEffect(() => {
    const section = card.current;
    const before = document.activeElement;
    // Whoever is writing goes on writing.
    if (!section || isWriting(before)) return;
    // The section can take the focus because of its tabIndex of -1. From here digits and letters
    // count at once, without a click into the card first.
    section.focus({ preventScroll: true });
    return () => {
      // On phones, the keyboard would come up.
      if (isNarrow() || !section.contains(document.activeElement)) return;
      // A layout effect's cleanup runs while the section is still in the document, so the check
      // above can still see whether the focus is inside. If the person has moved on to something
      // else, the focus stays there.
      if (before instanceof HTMLElement) before.focus({ preventScroll: true });
    };
  }, []);

  return (
    <section
      ref={card}
      tabIndex={-1}
      data-ask=""
      aria-labelledby={titleId}
      className={classNames(
        "@container flex flex-col gap-2.5 p-2 outline-none",
        !isDocked && "rounded-lg border border-strong bg-surface-raised p-3.5",
      )}
    >
      {warning && (
        <p
          role="alert"
          className="flex items-center gap-2 rounded-md bg-danger-subtle px-2.5 py-1.5 text-danger-text"
        >
          <Icon icon={TriangleAlert} />
          {warning}
        </p>
      )}
      <div className="flex items-start gap-2">
        <h3 id={titleId} className="min-w-0 flex-1 font-semibold wrap-anywhere">
          {title}
        </h3>
        {action}
      </div>
      {children}
    </section>
  );
}

/**
 * An empty text box doesn't count as writing, so the card takes the focus from it and hands it
 * back later. Editable content counts even when empty.
 */
function isWriting(element: Element | null): boolean {
  if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement)
    return element.value !== "";
  return element instanceof HTMLElement && element.isContentEditable;
}
