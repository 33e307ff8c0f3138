import type { Todo } from "@velmora/protocol/domain";
import { ListTodo } from "lucide-react";
import { useState } from "react";
import { DisclosureChevron } from "../../kit/disclosure-chevron.tsx";
import { Icon } from "../../kit/icon.tsx";
import { TodoList, todoText } from "./todo-list.tsx";

interface Props {
  readonly todos: readonly Todo[];
  /**
   * Handed on to the list, where it decides whether a task in progress spins or looks paused.
   */
  readonly running?: boolean;
}

/** The task list above the message box, in one line while work remains. */
export function TaskListBar({ todos, running = true }: Props) {
  const [open, setOpen] = useState(false);
  const done = todos.filter(({ status }) => status === "completed").length;
  // This hides an empty list too, as 0 equals 0. It must stay below `useState`, since hooks have
  // to run in the same order on each render.
  if (done === todos.length) return null;
  // The first task in progress names the bar; between tasks it reads "Tasks".
  const current = todos.find(({ status }) => status === "in_progress");
  return (
    <div className="w-full overflow-hidden rounded-lg border border-border bg-surface text-secondary">
      <button
        type="button"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        className="flex h-9 w-full items-center gap-2 px-3 text-start hover:bg-fill-ghost-hover"
      >
        <Icon icon={ListTodo} />
        <span className="min-w-0 flex-1 truncate">{current ? todoText(current) : "Tasks"}</span>
        <span className="text-sm text-muted tabular-nums">
          {done} of {todos.length} done
        </span>
        <DisclosureChevron open={open} />
      </button>
      {open && (
        <TodoList
          todos={todos}
          running={running}
          className="max-h-64 overflow-y-auto border-t border-subtle px-3 py-1.5"
        />
      )}
    </div>
  );
}
