/*
 * Splits a run of steps into memory groups and other groups, keeping their order. Consecutive
 * memory reads share one group, while an update or a chat step stands alone, which memoryStepItems
 * relies on when it looks only at the first step.
 */
import type { StepItem, ToolStep } from "../transcript-types.ts";

export const MEMORY_READ_TOOLS: ReadonlySet<string> = new Set(["MemorySearch", "MemoryView"]);
export const MEMORY_TOOL_NAMES: ReadonlySet<string> = new Set([
  ...MEMORY_READ_TOOLS,
  "MemoryUpdate",
  "ChatSearch",
  "ChatRead",
]);

export type StepGroup =
  | { readonly isMemory: true; readonly steps: ToolStep[] }
  | { readonly isMemory: false; readonly steps: StepItem[] };

/** Parts what read or changed the person's memory or past chats from the other steps, in order. */
export function groupMemorySteps(steps: readonly StepItem[]): StepGroup[] {
  const groups: StepGroup[] = [];
  for (const step of steps) {
    const last = groups.at(-1);
    if (step.kind === "tool" && MEMORY_TOOL_NAMES.has(step.call.name)) {
      // Search, view, update, search gives three groups: the first two reads, the update, then the
      // last search.
      const reads = [...(last?.isMemory ? last.steps : []), step].every(({ call }) =>
        MEMORY_READ_TOOLS.has(call.name),
      );
      if (last?.isMemory && reads) last.steps.push(step);
      else groups.push({ isMemory: true, steps: [step] });
    } else if (last && !last.isMemory) last.steps.push(step);
    else groups.push({ isMemory: false, steps: [step] });
  }
  return groups;
}
