import { classNames } from "../class-names.ts";
import { LineTokens } from "./line-tokens.tsx";
import type { CodeLine } from "./syntax-highlighter.ts";

interface Props {
  readonly lines: readonly CodeLine[];
  readonly streaming?: boolean;
  readonly lineNumbers?: boolean;
  readonly className?: string;
}

/** Lines of code in a frame that scrolls sideways, by keyboard too. */
export function HighlightedLines({ lines, streaming, lineNumbers, className }: Props) {
  return (
    <pre
      // biome-ignore lint/a11y/noNoninteractiveTabindex: whoever has no pointer scrolls it by keys
      tabIndex={0}
      data-streaming={streaming || undefined}
      data-line-numbers={lineNumbers || undefined}
      className={classNames("vm-code-text overflow-x-auto px-3.5 pb-3", className)}
    >
      <code>
        <LineTokens lines={lines} />
      </code>
    </pre>
  );
}
