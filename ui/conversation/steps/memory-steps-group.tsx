/*
 * Draws one memory group as a line with the rows from memoryStepItems below it. The title comes
 * from the first call alone, which suits the whole group because groupMemorySteps merges only
 * memory reads, and those share one title.
 */
import { useState } from "react";
import { ThinkingDots } from "../../kit/thinking-dots.tsx";
import type { ToolStep } from "../transcript-types.ts";
import { DisclosureButton } from "./disclosure-button.tsx";
import { MemoryStepItemRow } from "./memory-step-item-row.tsx";
import { memoryStepItems } from "./memory-step-items.ts";
import { memoryStepTitle } from "./memory-step-title.ts";
import { stepListClass } from "./step-list-class.ts";

/** What the assistant read or changed in the person's memory or past chats, with links to it. */
export function MemoryStepsGroup({ steps }: { steps: readonly ToolStep[] }) {
  const [open, setOpen] = useState(false);
  const [first] = steps;
  // Stands after the hook, which has to run on every render.
  if (!first) return null;
  const running = steps.some((step) => step.running);
  // A step without a result makes this false, and so does one success among errors.
  const failed = steps.every(({ result }) => result?.isError);
  const items = memoryStepItems(steps, { running, failed });
  return (
    <div>
      <DisclosureButton open={open} onToggle={() => setOpen(!open)}>
        {running && <ThinkingDots />}
        <span className="truncate">{memoryStepTitle(first.call, running)}</span>
        {failed && !running && <span className="text-danger-text">· failed</span>}
      </DisclosureButton>
      {open && items.length > 0 && (
        <div className={stepListClass}>
          {items.map((item) => (
            <MemoryStepItemRow key={item.key} item={item} />
          ))}
        </div>
      )}
    </div>
  );
}
