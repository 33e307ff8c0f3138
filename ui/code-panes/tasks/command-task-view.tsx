/*
 * Shows a command task with its status, the command line and the output that `useCommandOutput`
 * supplies. An error takes the place of the output, and with neither output nor dropped output
 * there is no block at all.
 */
import type { BackgroundTask } from "@velmora/protocol/domain";
import { useLayoutEffect, useRef } from "react";
import { HighlightedCommand } from "../../conversation/commands/highlighted-command.tsx";
import { taskStatusLabel } from "../../conversation/steps/background-tasks.ts";
import { useCommandOutput } from "./use-command-output.ts";

export function CommandTaskView({ sessionId, task }: { sessionId: string; task: BackgroundTask }) {
  const { text, truncated, error } = useCommandOutput(sessionId, task);
  // Null while the output block isn't drawn, which the effect below allows for.
  const block = useRef<HTMLPreElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: new output is at the end
  useLayoutEffect(() => {
    // The full height is more than can be scrolled, and the browser stops at the end. As a layout
    // effect it runs before painting, so new output doesn't first appear at the old position.
    block.current?.scrollTo({ top: block.current.scrollHeight });
  }, [text]);
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-3 p-4">
      <p className="text-muted text-sm">{taskStatusLabel(task)}</p>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset groups controls */}
      <div
        role="group"
        aria-label="Command"
        className="rounded-md bg-surface-sunken px-3 py-2 font-mono text-sm"
      >
        <span aria-hidden className="text-muted">
          ${" "}
        </span>
        <HighlightedCommand command={task.command ?? ""} />
      </div>
      {error && (
        <p role="alert" className="text-danger-text">
          {error}
        </p>
      )}
      {!error && (text || truncated) && (
        <pre
          ref={block}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls
          tabIndex={0}
          role="log"
          aria-label="Output"
          className="min-h-0 overflow-auto whitespace-pre-wrap break-words font-mono text-sm select-text"
        >
          {truncated && "[earlier output dropped]\n"}
          {text}
        </pre>
      )}
    </div>
  );
}
