/*
 * A one-line strip that shows the goal text, cut off where it is too long and whole in the title.
 * Its button clears the goal by passing null to setGoal. The bar holds no state, so after a failed
 * call it goes on showing the goal that it was given.
 */
import { Target, X } from "lucide-react";
import { Icon } from "../../kit/icon.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { setGoal } from "./goal-command.ts";

/** What the agent works towards. */
export function GoalBar({ sessionId, goal }: { sessionId: string; goal: string }) {
  return (
    <div role="status" className="flex h-7 items-center gap-1.5 px-2 text-sm">
      <Icon icon={Target} className="text-muted" />
      <span className="min-w-0 truncate" title={goal}>
        <span className="text-muted">Working until: </span>
        {goal}
      </span>
      <IconButton
        size="xs"
        icon={X}
        label="Clear the goal"
        onClick={() => setGoal(sessionId, null)}
      />
    </div>
  );
}
