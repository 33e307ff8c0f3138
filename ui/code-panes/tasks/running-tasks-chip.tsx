/*
 * Tells in a small button how many tasks run; whether to show it at zero is the caller's decision.
 */
import { pluralCount } from "../../client/plural-count.ts";
import { Button } from "../../kit/button.tsx";

/** Leads to what still runs. */
export function RunningTasksChip({ count, onOpen }: { count: number; onOpen: () => void }) {
  return (
    <Button size="sm" onClick={onOpen}>
      {pluralCount(count, "running task")}
    </Button>
  );
}
