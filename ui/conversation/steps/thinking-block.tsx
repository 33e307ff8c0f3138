/*
 * Shows a model's thoughts behind a disclosure line, which carries the newest headline while
 * thinking goes on and a fixed title afterwards.
 */
import { useContext, useState } from "react";
import { ThinkingDots } from "../../kit/thinking-dots.tsx";
import { TranscriptViewContext } from "../transcript-view.ts";
import { thinkingWorthShowing } from "../turn-items.ts";
import { DisclosureButton } from "./disclosure-button.tsx";
import { thinkingHeadline } from "./thinking-headline.ts";
import { ThinkingText } from "./thinking-text.tsx";

interface Props {
  readonly text: string;
  /** The model still thinks. */
  readonly active: boolean;
}

export function ThinkingBlock({ text, active }: Props) {
  const view = useContext(TranscriptViewContext);
  // The view sets only the initial state; after that the user's clicks decide.
  const [open, setOpen] = useState(view !== "normal");
  // Thoughts under way keep their line even before any text arrives; the check for worth applies
  // once they have ended.
  if (!active && !thinkingWorthShowing(text)) return null;
  return (
    <div>
      <DisclosureButton open={open} onToggle={() => setOpen(!open)}>
        {active && <ThinkingDots />}
        <span className="truncate">
          {active ? thinkingHeadline(text) || "Thinking…" : "Thought process"}
        </span>
      </DisclosureButton>
      {open && text && <ThinkingText text={text} className="mt-2" />}
    </div>
  );
}
