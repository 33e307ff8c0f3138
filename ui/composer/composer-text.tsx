/*
 * Draws the message box as a textarea that shares one grid cell with an optional layer. When the
 * text begins with a command, the layer repeats the text with the command coloured, and the
 * textarea's own text turns transparent while its caret stays visible. An overlay takes the place
 * of that layer and makes the box read-only. Edits, caret moves, keys and pasted files are passed
 * to the caller, which owns the text.
 */
import { type ComponentProps, type ReactNode, type RefObject, useId } from "react";
import { classNames } from "../kit/class-names.ts";
import { parseSlashCommand } from "./composer-command.ts";

export interface ComposerTextProps {
  ref: RefObject<HTMLTextAreaElement | null>;
  text: string;
  placeholder: string;
  suggestion: string | null;
  tall: boolean;
  /** Drawn in place of the text, which can't be changed meanwhile. */
  overlay?: ReactNode;
  /**
   * Spread before the component's own props, so a `value`, `onChange` or `className` in here is
   * overridden.
   */
  attributes: ComponentProps<"textarea">;
  onText: (text: string, caret: number) => void;
  onCaret: (caret: number) => void;
  onKeyDown: ComponentProps<"textarea">["onKeyDown"];
  onFiles: (files: File[]) => void;
}

/** What is being written. It grows with its lines; a command at its beginning stands out. */
export function ComposerText(props: ComposerTextProps) {
  const { ref, text, suggestion, tall, overlay } = props;
  const hintId = useId();
  // "/review src" splits into "/review" and " src"; the rest keeps its space, so both parts
  // together equal the text.
  const slash = parseSlashCommand(text);
  // Shared by the textarea and the layers. Different padding, size or wrapping would shift the
  // drawn text away from the caret and selection.
  const metrics = classNames(
    "px-2 py-1.5 text-md whitespace-pre-wrap [overflow-wrap:anywhere]",
    tall && "min-h-[58px]",
  );
  return (
    <div className="relative grid max-h-96 min-w-0 flex-1 overflow-y-auto">
      {overlay && (
        <div className={classNames("pointer-events-none col-start-1 row-start-1", metrics)}>
          {overlay}
        </div>
      )}
      {slash && !overlay && (
        <div aria-hidden className={classNames("col-start-1 row-start-1", metrics)}>
          <span className="text-interactive-text">{slash.command}</span>
          {slash.rest}
        </div>
      )}
      <textarea
        ref={ref}
        {...props.attributes}
        aria-label="Message"
        aria-describedby={suggestion ? hintId : undefined}
        rows={1}
        value={text}
        placeholder={overlay ? "" : props.placeholder}
        readOnly={Boolean(overlay)}
        onChange={({ target }) => props.onText(target.value, target.selectionEnd)}
        onSelect={({ currentTarget }) => props.onCaret(currentTarget.selectionEnd)}
        onKeyDown={props.onKeyDown}
        onPaste={(event) => {
          const files = [...event.clipboardData.files];
          // A paste without files is left to the browser, which inserts it as text.
          if (!files.length) return;
          // Keeps text that came along with the files from being inserted too.
          event.preventDefault();
          props.onFiles(files);
        }}
        className={classNames(
          "field-sizing-content col-start-1 row-start-1 w-full resize-none overflow-hidden bg-transparent outline-none placeholder:text-muted",
          metrics,
          slash && !overlay && "text-transparent caret-(--vm-text-primary)",
          overlay && "text-transparent caret-transparent selection:bg-transparent",
        )}
      />
      {suggestion && (
        <span id={hintId} hidden>
          Suggested: {suggestion}. Press Tab to use it.
        </span>
      )}
    </div>
  );
}
