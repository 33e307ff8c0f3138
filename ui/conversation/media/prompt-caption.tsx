/*
 * Shows a prompt as one cut-off line that opens to the full text on a click. Closed, the line
 * falls back to the service's rewording if the prompt is empty; open, the rewording gets a
 * paragraph of its own. With neither text nothing is drawn.
 */
import { useState } from "react";
import { DisclosureChevron } from "../../kit/disclosure-chevron.tsx";
import { shortPrompt } from "./short-prompt.ts";

interface Props {
  prompt: string;
  /** What the service made of it. */
  revised?: string | undefined;
}

/** What was asked for: one line of it, and all of it on request. */
export function PromptCaption({ prompt, revised }: Props) {
  const [open, setOpen] = useState(false);
  // Has to stay below useState, since hooks must run in the same order on each render.
  if (!prompt && !revised) return null;
  // A rewording equal to the prompt isn't shown a second time.
  const wasReworded = revised && revised !== prompt;
  return (
    <div className="flex items-start gap-1 text-sm text-muted">
      <button
        type="button"
        aria-expanded={open}
        aria-label={open ? "Hide the prompt" : `Show the prompt: ${shortPrompt(prompt)}`}
        onClick={() => setOpen(!open)}
        className="-ml-1 flex min-w-0 items-center gap-1 rounded-sm px-1 py-0.5 text-left transition-colors hover:text-primary"
      >
        <DisclosureChevron open={open} />
        {!open && <span className="truncate">{prompt || revised}</span>}
      </button>
      {open && (
        <div className="min-w-0 py-0.5 whitespace-pre-wrap text-secondary wrap-anywhere">
          <p>{prompt}</p>
          {wasReworded && <p className="mt-2">Reworded by the service: {revised}</p>}
        </div>
      )}
    </div>
  );
}
