/*
 * Splits a run of steps by whether they touched memory and draws each part with its own component,
 * in the order that the split gives.
 */
import type { StepItem } from "../transcript-types.ts";
import { groupMemorySteps } from "./group-memory-steps.ts";
import { MemoryStepsGroup } from "./memory-steps-group.tsx";
import { StepsGroup } from "./steps-group.tsx";

interface Props {
  readonly steps: readonly StepItem[];
  readonly turnSince?: number | undefined;
}

/** A run of steps as chats show it; what touched the person's memory stands by itself. */
export function StepGroups({ steps, turnSince }: Props) {
  const groups = groupMemorySteps(steps);
  // Without memory steps the whole list goes to one group, with no column around it. No groups at
  // all end here too, since `every` holds for an empty list.
  if (groups.every(({ isMemory }) => !isMemory))
    return <StepsGroup steps={steps} turnSince={turnSince} />;
  return (
    <div className="flex flex-col gap-1">
      {groups.map(({ isMemory, steps: own }) =>
        isMemory ? (
          <MemoryStepsGroup key={own[0]?.key} steps={own} />
        ) : (
          <StepsGroup key={own[0]?.key} steps={own} turnSince={turnSince} />
        ),
      )}
    </div>
  );
}
