/*
 * Shows one block of code in a frame with its actions, while it streams in and after it is
 * complete. The text goes through the highlighting hook to become lines, and the same raw text is
 * what the buttons copy or run.
 */
import { SquareTerminal } from "lucide-react";
import { useContext } from "react";
import { CopyButton } from "../copy-button.tsx";
import { IconButton } from "../icon-button.tsx";
import { CodeFrame } from "./code-frame.tsx";
import { isShellLanguage } from "./code-languages.ts";
import { HighlightedLines } from "./highlighted-lines.tsx";
import { RunInTerminalContext } from "./run-in-terminal-context.ts";
import { useHighlightedLines } from "./use-highlighted-lines.ts";

interface Props {
  readonly code: string;
  readonly language: string;
  /** More of it is still arriving. */
  readonly streaming: boolean;
}

export function CodeBlock({ code, language, streaming }: Props) {
  // Pieces of a stream stay out of the shared cache, where each would take a place from finished
  // code.
  const lines = useHighlightedLines(code, language, !streaming);
  const runInTerminal = useContext(RunInTerminalContext);
  // Half a command must not run, so the button waits for the end of the stream.
  const canRun = !streaming && code.trim() !== "" && isShellLanguage(language);
  return (
    <CodeFrame
      label={language}
      actions={
        <>
          {runInTerminal && canRun && (
            <IconButton
              icon={SquareTerminal}
              label="Run in terminal"
              onClick={() => runInTerminal(code)}
            />
          )}
          <CopyButton text={code} label="Copy code" />
        </>
      }
    >
      <HighlightedLines lines={lines} streaming={streaming} />
    </CodeFrame>
  );
}
