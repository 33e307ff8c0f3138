import { type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { classNames } from "./class-names.ts";
import { TextArea, type TextAreaProps } from "./text-area.tsx";

export interface AutoGrowTextAreaProps extends Omit<TextAreaProps, "rows" | "ref"> {
  /** Lines after which it scrolls. */
  maxRows?: number;
}

const lineHeight = 20;
const padding = 12;

/** Starts with one line and grows with its text. Enter submits its form, Shift and Enter break the line. */
export function AutoGrowTextArea({
  maxRows = 6,
  value,
  onKeyDown,
  className,
  ...rest
}: AutoGrowTextAreaProps) {
  const ref = useRef<HTMLTextAreaElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the height follows the text
  useLayoutEffect(() => {
    const area = ref.current;
    if (!area) return;
    area.style.height = "auto";
    area.style.height = `${Math.min(area.scrollHeight, lineHeight * maxRows + padding)}px`;
  }, [value, maxRows]);

  const submitOnEnter = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    onKeyDown?.(event);
    const { form } = event.currentTarget;
    if (event.defaultPrevented || !form) return;
    if (event.key !== "Enter" || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    form.requestSubmit();
  };

  return (
    <TextArea
      {...rest}
      ref={ref}
      rows={1}
      value={value}
      onKeyDown={submitOnEnter}
      className={classNames("min-h-0 resize-none py-[6px] leading-[20px]", className)}
    />
  );
}
