/*
 * Shows the session's current plan, the reader's comments on it and the task list. The plan is
 * derived from the messages on each render, and its status steers the rest: only a waiting plan
 * can be commented on. Comments live in a store keyed by session, outside this component, and are
 * cleared from here once the plan no longer waits.
 */
import { MessageSquarePlus, X } from "lucide-react";
import { useEffect } from "react";
import { copyText } from "../client/copy-text.ts";
import { planComments, usePlanComments } from "../conversation/asks/plan-comments.ts";
import { ProseMarkdown } from "../conversation/markdown/prose-markdown.tsx";
import { TodoList } from "../conversation/steps/todo-list.tsx";
import { Icon } from "../kit/icon.tsx";
import { IconButton } from "../kit/icon-button.tsx";
import { MenuItem } from "../kit/menu.tsx";
import { PaneFrame } from "./dock/pane-frame.tsx";
import type { PaneContentProps } from "./pane-files.ts";
import { currentPlan, planStateLabels } from "./plan/current-plan.ts";
import { PlanSelectionCommenter } from "./plan/plan-selection-commenter.tsx";

export default function PlanPane({ frame, sessionId, messages, todos, busy }: PaneContentProps) {
  const plan = currentPlan(messages);
  const comments = usePlanComments(sessionId);
  // False as well when there is no plan, because the optional chain then gives undefined.
  const isWaiting = plan?.status === "waiting";
  // Runs on mount too, so opening the pane without a waiting plan drops whatever comments the
  // session still has. While a plan waits they are left alone, even if the pane is closed and
  // opened again.
  useEffect(() => {
    if (!isWaiting) planComments.clear(sessionId);
  }, [isWaiting, sessionId]);

  // Built once for both branches below: wrapped in the selection commenter while the plan waits,
  // and plain after that. Without a plan it renders nothing.
  const text = plan && <ProseMarkdown text={plan.plan} streaming={false} />;
  // The hint needs both the plan and the tasks to be missing, as tasks can be shown without a
  // plan. With no section to show, the scrolling container has no children and empty:hidden
  // removes it, so its padding doesn't take space beside the hint.
  return (
    <PaneFrame
      frame={frame}
      title="Plan"
      menu={plan && <MenuItem onClick={() => copyText(plan.plan)}>Copy plan</MenuItem>}
    >
      {!plan && todos.length === 0 && (
        <p className="m-auto max-w-96 p-6 text-center text-muted">
          No plan yet. In plan mode the assistant presents its plan here before it changes anything,
          and its task list follows.
        </p>
      )}
      <div className="flex min-h-0 flex-col gap-5 overflow-y-auto p-4 empty:hidden">
        {plan && (
          <section aria-label="Current plan" className="flex flex-col gap-3">
            <p className="flex items-center gap-2 text-muted text-sm">
              {isWaiting && <Icon icon={MessageSquarePlus} />}
              {isWaiting
                ? "Select any text to leave a comment for Velmora"
                : planStateLabels[plan.status]}
            </p>
            {isWaiting ? (
              <PlanSelectionCommenter sessionId={sessionId}>{text}</PlanSelectionCommenter>
            ) : (
              text
            )}
          </section>
        )}
        {isWaiting && comments.length > 0 && (
          <section aria-labelledby="plan-comments">
            <h3 id="plan-comments" className="mb-2 font-semibold">
              Your comments
            </h3>
            {comments.map((comment) => (
              <div key={comment.id} className="flex items-start gap-2 py-1.5">
                <div className="min-w-0 flex-1">
                  <p className="line-clamp-2 text-muted text-sm">“{comment.quote}”</p>
                  <p>{comment.text}</p>
                </div>
                <IconButton
                  size="xs"
                  icon={X}
                  label="Remove comment"
                  onClick={() => planComments.remove(sessionId, comment.id)}
                />
              </div>
            ))}
          </section>
        )}
        {todos.length > 0 && (
          <section aria-labelledby="plan-tasks">
            <h3 id="plan-tasks" className="mb-2 font-semibold">
              Tasks
            </h3>
            <TodoList todos={todos} running={busy} />
          </section>
        )}
      </div>
    </PaneFrame>
  );
}
