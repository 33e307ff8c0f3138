/*
 * Draws a command as a line that opens to the command and its output. Until there is a result, the
 * output comes from what the step has gathered so far; after that, from the parsed result, which
 * also tells how the command ended. A hidden status text tells screen readers when the result
 * arrives.
 */
import { useContext, useState } from "react";
import { formatElapsed } from "../../client/format-elapsed.ts";
import { useNowTicker } from "../../client/use-now-ticker.ts";
import { classNames } from "../../kit/class-names.ts";
import { ThinkingDots } from "../../kit/thinking-dots.tsx";
import { CommandBlock } from "../commands/command-block.tsx";
import type { ToolStep } from "../transcript-types.ts";
import { parseBashResult } from "./command-result.ts";
import { DisclosureButton } from "./disclosure-button.tsx";
import { StepsOpenContext, useVerboseOr } from "./step-contexts.ts";
import { asRecord, asString, toolResultPlainText } from "./tool-call-input.ts";

/** A command with its output, which follows while it runs. */
export function BashStep({ step }: { step: ToolStep }) {
  const { call, result, running, since } = step;
  // The contexts decide how the step starts; after that the person's clicks do.
  const [open, setOpen] = useState(useVerboseOr(useContext(StepsOpenContext)));
  const now = useNowTicker(running);
  const { description, command } = asRecord(call.input);
  // Undefined while there is no result, which is what makes the output below fall back to
  // `step.output`.
  const ended = result && parseBashResult(toolResultPlainText(result));
  // The loose comparison covers both a missing result and a null code, so 0 still gives "Exit code
  // 0", drawn muted rather than in the danger color.
  const note = ended?.note ?? (ended?.exitCode == null ? null : `Exit code ${ended.exitCode}`);
  return (
    <div>
      <DisclosureButton open={open} onToggle={() => setOpen(!open)}>
        {running && (
          <>
            <ThinkingDots />
            <span className="text-muted tabular-nums">{formatElapsed(now - since)}</span>
          </>
        )}
        <span className="truncate">{asString(description) || asString(command)}</span>
        {note && (
          <span
            className={classNames(
              ended?.note ? "truncate" : "shrink-0",
              ended?.exitCode === 0 ? "text-muted" : "text-danger-text",
            )}
          >
            {note}
          </span>
        )}
      </DisclosureButton>
      <span role="status" className="sr-only">
        {result && `Command finished${note ? `. ${note}` : ""}`}
      </span>
      {open && (
        <div className="mt-2">
          <CommandBlock
            command={asString(command)}
            output={ended?.output ?? step.output ?? ""}
            live={!result}
          />
        </div>
      )}
    </div>
  );
}
