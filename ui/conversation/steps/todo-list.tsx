/*
 * Renders the agent's tasks as a list, each with a mark for its status and its text. The caller
 * says whether the session works, which matters for tasks in progress alone: they spin while it
 * does and show a pause sign otherwise.
 */
import type { Todo } from "@velmora/protocol/domain";
import { Check, Circle, CirclePause } from "lucide-react";
import { classNames } from "../../kit/class-names.ts";
import { Icon } from "../../kit/icon.tsx";
import { Spinner } from "../../kit/spinner.tsx";

const todoStatusLabels = { pending: "Pending", in_progress: "In progress", completed: "Done" };

interface Props {
  readonly todos: readonly Todo[];
  /** The session works: what is in progress turns. */
  readonly running?: boolean;
  /** Long items take several lines instead of being cut off. */
  readonly wrap?: boolean;
  readonly className?: string;
}

/**
 * The active form, such as "Running tests" for "Run tests", is used only while the task is in
 * progress; a missing or empty one falls back to `content`.
 */
export const todoText = ({ status, activeForm, content }: Todo): string =>
  (status === "in_progress" && activeForm) || content;

/** The agent's list of what it does. */
export function TodoList({ todos, running = true, wrap = false, className }: Props) {
  return (
    <ul className={classNames("flex flex-col", className)}>
      {todos.map((todo, index) => (
        <li
          // biome-ignore lint/suspicious/noArrayIndexKey: items may read the same, and keep their places
          key={index}
          className={classNames("flex min-h-7 gap-2 py-1", wrap ? "items-start" : "items-center")}
        >
          <span
            role="img"
            aria-label={todoStatusLabels[todo.status]}
            className="grid h-5 shrink-0 place-items-center text-muted"
          >
            <TodoMark status={todo.status} running={running} />
          </span>
          <span
            className={classNames(
              "min-w-0",
              wrap ? "wrap-anywhere" : "truncate",
              todo.status === "completed" && "text-muted line-through",
            )}
          >
            {todoText(todo)}
          </span>
        </li>
      ))}
    </ul>
  );
}

/**
 * Whatever is neither completed nor pending is drawn as in progress, so a new status would need
 * its own case before the last line.
 */
function TodoMark({ status, running }: { status: Todo["status"]; running: boolean }) {
  if (status === "completed") return <Icon icon={Check} className="text-success" />;
  if (status === "pending") return <Icon icon={Circle} />;
  return running ? <Spinner /> : <Icon icon={CirclePause} />;
}
