/*
 * A textarea that looks like plain text and saves when it loses focus. While it is edited, a local
 * draft covers the value from outside. Enter and Escape don't save or cancel by themselves: they
 * blur the field, and the blur handler decides, so every way out takes the same path.
 */
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from "react";
import { toastError } from "../../client/toast-error.ts";
import { classNames } from "../../kit/class-names.ts";

export interface InlineEditableTextProps {
  label: string;
  value: string;
  placeholder?: string;
  maxLength: number;
  /** Keeps its value when it is left empty. */
  required?: boolean;
  multiline?: boolean;
  onSave: (text: string) => Promise<unknown>;
  className?: string;
}

/** Reads as text until it is focused; leaving it saves. */
export function InlineEditableText({
  label,
  value,
  placeholder,
  maxLength,
  required = false,
  multiline = false,
  onSave,
  className,
}: InlineEditableTextProps) {
  // Null means that nobody is editing, and the text follows value. An empty string is a real
  // draft.
  const [draft, setDraft] = useState<string | null>(null);
  const area = useRef<HTMLTextAreaElement>(null);
  // A ref, because blur() runs the handler at once, before a state change would be visible to it.
  const isCancelled = useRef(false);
  const text = draft ?? value;

  // biome-ignore lint/correctness/useExhaustiveDependencies: the height follows the text
  useLayoutEffect(() => {
    const element = area.current;
    if (!element) return;
    // The height is reset first: scrollHeight is never less than the box itself, so the field
    // could otherwise grow but not shrink.
    const fitHeight = () => {
      element.style.height = "auto";
      element.style.height = `${element.scrollHeight}px`;
    };
    fitHeight();
    // Another width breaks the lines elsewhere.
    let { clientWidth } = element;
    const observer = new ResizeObserver(() => {
      // Setting the height triggers the observer too; only a new width needs another fit.
      if (element.clientWidth === clientWidth) return;
      clientWidth = element.clientWidth;
      fitHeight();
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [text]);

  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    // While an input method is composing, Enter confirms its suggestion and mustn't leave the
    // field.
    if (event.nativeEvent.isComposing) return;
    // Shift+Enter makes a new line only in a multiline field; in others it leaves like Enter.
    const leaves = event.key === "Enter" && !(multiline && event.shiftKey);
    if (event.key !== "Escape" && !leaves) return;
    event.preventDefault();
    // Has to be set before blur(), which calls leave.
    isCancelled.current = event.key === "Escape";
    event.currentTarget.blur();
  };

  const leave = async () => {
    const next = text.trim();
    // Compared after trimming, so "Plan " over "Plan" saves nothing.
    const saves = !isCancelled.current && next !== value && (next !== "" || !required);
    isCancelled.current = false;
    try {
      if (saves) await onSave(next);
    } catch (error) {
      toastError(error);
    }
    // Not before the save is through: the old text would flash up. Who came back meanwhile goes on typing.
    if (document.activeElement !== area.current) setDraft(null);
  };

  return (
    <textarea
      ref={area}
      rows={1}
      aria-label={label}
      placeholder={placeholder}
      maxLength={maxLength}
      value={text}
      onFocus={() => setDraft((current) => current ?? value)}
      onChange={({ target }) =>
        setDraft(multiline ? target.value : target.value.replace(/\s*[\r\n]+\s*/g, " "))
      }
      onKeyDown={onKeyDown}
      onBlur={leave}
      className={classNames(
        "-mx-2 w-[calc(100%+16px)] resize-none overflow-hidden rounded-md bg-transparent px-2 py-1 outline-none placeholder:text-muted",
        "hover:bg-fill-ghost-hover focus:bg-fill-field focus:inset-ring focus:inset-ring-focus-ring",
        className,
      )}
    />
  );
}
