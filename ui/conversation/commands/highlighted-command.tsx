import { Fragment, useMemo } from "react";
import { LineTokens } from "../../kit/code/line-tokens.tsx";
import { useHighlightedLines } from "../../kit/code/use-highlighted-lines.ts";
import { type CommandPart, splitCommandLanguages } from "./split-command-languages.ts";

/** A shell command in colour, with what it feeds to other programs in theirs. */
export function HighlightedCommand({ command }: { command: string }) {
  const parts = useMemo(() => splitCommandLanguages(command), [command]);
  return (
    <span className="vm-code">
      {parts.map((part, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a text have no other name
        <Fragment key={index}>
          {index > 0 && "\n"}
          <CommandSegment part={part} />
        </Fragment>
      ))}
    </span>
  );
}

export function CommandSegment({ part }: { part: CommandPart }) {
  return <LineTokens lines={useHighlightedLines(part.lines.join("\n"), part.lang, true)} />;
}
