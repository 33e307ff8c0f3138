/*
 * Offers ideas for a first message in two steps: a row of categories, then the prompts of the one
 * opened. A single state value drives both, null for the row and a category for the list. Picking
 * a prompt closes the list and hands the text to the parent; nothing is sent from here.
 */
import { Shuffle, X } from "lucide-react";
import { useState } from "react";
import { Button } from "../../kit/button.tsx";
import { Icon } from "../../kit/icon.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { PROMPT_IDEAS, type PromptCategory, surprisePrompts } from "./prompts.ts";

/** For people who don't know yet what to ask. */
export function PromptIdeas({ onPick }: { onPick: (prompt: string) => void }) {
  // Holds the whole category rather than its label, because the surprise one is made at the click.
  // Its drawn prompts thus stay the same across renders, and opening it again draws anew.
  const [open, setOpen] = useState<PromptCategory | null>(null);
  if (!open) {
    return (
      <fieldset aria-label="Ideas to start with" className="flex flex-wrap justify-center gap-2">
        {PROMPT_IDEAS.map((category) => (
          <Button
            key={category.label}
            leadingIcon={category.icon}
            onClick={() => setOpen(category)}
            className="text-secondary"
          >
            {category.label}
          </Button>
        ))}
        <Button
          leadingIcon={Shuffle}
          onClick={() =>
            setOpen({ label: "Surprise me", icon: Shuffle, prompts: surprisePrompts() })
          }
          className="text-secondary"
        >
          Surprise me
        </Button>
      </fieldset>
    );
  }
  return (
    <section
      aria-label={open.label}
      className="rounded-lg border bg-surface p-1 shadow-raised [&_button]:w-full"
    >
      <header className="flex items-center gap-2 px-2.5 py-1 text-muted [&_button]:w-auto">
        <Icon icon={open.icon} />
        <span className="flex-1">{open.label}</span>
        <IconButton size="xs" icon={X} label="Close" onClick={() => setOpen(null)} />
      </header>
      {open.prompts.map((prompt) => (
        <button
          key={prompt}
          type="button"
          onClick={() => {
            setOpen(null);
            // Passes the prompt untrimmed: the space at its end, dropped just for the button's
            // text, lets the person type on right after it.
            onPick(prompt);
          }}
          className="rounded-md px-2.5 py-2 text-left hover:bg-fill-ghost-hover"
        >
          {prompt.trimEnd()}
        </button>
      ))}
    </section>
  );
}
