import { Fragment, memo } from "react";
import type { CodeLine } from "./syntax-highlighter.ts";

/** One line; it is drawn again only when its tokens are others. */
export const CodeLineTokens = memo(function CodeLineTokens({ line }: { line: CodeLine }) {
  let start = 0;
  return line.map(({ content, style }) => {
    const key = start;
    start += content.length;
    if (!style) return <Fragment key={key}>{content}</Fragment>;
    return (
      <span key={key} style={style}>
        {content}
      </span>
    );
  });
});

/** Lines of code, with line feeds between them so that they copy as text. */
export function LineTokens({ lines }: { lines: readonly CodeLine[] }) {
  return lines.map((line, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: lines only grow at the end
    <Fragment key={index}>
      {index > 0 && "\n"}
      <span className="line">
        <CodeLineTokens line={line} />
      </span>
    </Fragment>
  ));
}
