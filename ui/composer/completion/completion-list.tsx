/*
 * Renders completion options as a listbox above the message box. The highlighted index belongs to
 * the caller: pointer moves are reported through `onHighlight`, and the new index comes back as a
 * prop and is scrolled into view. The list keeps one state of its own, whether rows remain below
 * the visible part, which fades its lower edge. Pressing a row prevents the default action, which
 * would take the focus from the text.
 */
import { useEffect, useRef, useState } from "react";
import { classNames } from "../../kit/class-names.ts";
import { Icon } from "../../kit/icon.tsx";
import type { CompletionOption } from "./completion-option.ts";

export interface CompletionListProps {
  /**
   * Also the prefix of the rows' ids: row 2 is `${id}-2`. The message box builds the same string
   * for `aria-activedescendant`, so the two must change together.
   */
  id: string;
  label: "Commands" | "Files" | "Models";
  options: readonly CompletionOption[];
  highlighted: number;
  onHighlight: (index: number) => void;
}

/** What can be completed, above the message box. The text keeps the focus. */
export function CompletionList({
  id,
  label,
  options,
  highlighted,
  onHighlight,
}: CompletionListProps) {
  const list = useRef<HTMLDivElement>(null);
  const [hasMoreBelow, setHasMoreBelow] = useState(false);
  // The tolerance of 1 absorbs fractional scroll positions: 600 high, 357 visible and scrolled to
  // 242.5 leaves 0.5, which counts as the end.
  const measure = () => {
    const element = list.current;
    if (element)
      setHasMoreBelow(element.scrollHeight - element.scrollTop - element.clientHeight > 1);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: other options have another height
  useEffect(measure, [options]);
  useEffect(() => {
    // "nearest" leaves a fully visible row where it is, so pointing at one does not move the list.
    // With no options the index is -1 and nothing is scrolled.
    list.current?.children[highlighted]?.scrollIntoView({ block: "nearest" });
  }, [highlighted]);

  return (
    <div
      ref={list}
      id={id}
      role="listbox"
      aria-label={label}
      onScroll={measure}
      className={classNames(
        "absolute bottom-full left-0 z-(--vm-layout-z-popover) mb-2 max-h-[357px] max-w-full overflow-y-auto rounded-lg border bg-surface-popover p-1 shadow-popover",
        label === "Commands" ? "w-[360px]" : "w-[480px]",
        hasMoreBelow && "mask-b-from-[calc(100%-40px)]",
      )}
    >
      {options.map((option, index) => (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the keys of the list are the message box's
        <div
          key={option.key}
          id={`${id}-${index}`}
          role="option"
          tabIndex={-1}
          aria-selected={index === highlighted}
          title={option.title}
          onPointerDown={(event) => event.preventDefault()}
          onPointerMove={() => index !== highlighted && onHighlight(index)}
          onClick={option.pick}
          className="flex h-8 cursor-default items-center gap-2 rounded-md px-2.5 aria-selected:bg-fill-ghost-hover"
        >
          <Icon icon={option.icon} className="text-muted" />
          <span className="min-w-0 truncate">{option.content}</span>
        </div>
      ))}
      {!options.length && <p className="px-2.5 py-1.5 text-muted">No matching files</p>}
    </div>
  );
}
