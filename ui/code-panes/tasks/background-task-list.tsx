/*
 * Splits the tasks into running ones, which are open to view, and finished ones behind a toggle
 * that starts closed. Both groups draw the same row, which reports its task's id through `onShow`.
 */
import type { BackgroundTask } from "@velmora/protocol/domain";
import { useState } from "react";
import { DisclosureChevron } from "../../kit/disclosure-chevron.tsx";
import { TaskRow } from "./task-row.tsx";

export interface BackgroundTaskListProps {
  sessionId: string;
  tasks: readonly BackgroundTask[];
  onShow: (taskId: string) => void;
}

export function BackgroundTaskList({ sessionId, tasks, onShow }: BackgroundTaskListProps) {
  // Has to stay above the early return for an empty list, or the number of hooks would change when
  // the first task arrives.
  const [showsFinished, setShowsFinished] = useState(false);
  if (tasks.length === 0) {
    return (
      <p className="p-4 text-muted">
        Commands started in the background, sub-agents and loops show here while they work.
      </p>
    );
  }
  const running = tasks.filter(({ status }) => status === "running");
  // `filter` makes a new array, so reversing it leaves the caller's `tasks` untouched. Finished
  // tasks given as A, B, C show as C, B, A.
  const finished = tasks.filter(({ status }) => status !== "running").reverse();
  const row = (task: BackgroundTask) => (
    <TaskRow key={task.id} sessionId={sessionId} task={task} onOpen={() => onShow(task.id)} />
  );
  return (
    <div className="min-h-0 flex-1 overflow-y-auto py-2">
      {running.length > 0 && (
        <section aria-label="Running">
          <h3 className="px-4 py-1 font-medium text-muted text-sm">Running</h3>
          {running.map(row)}
        </section>
      )}
      {finished.length > 0 && (
        <section aria-label="Finished">
          <button
            type="button"
            aria-expanded={showsFinished}
            onClick={() => setShowsFinished(!showsFinished)}
            className="mx-2 flex h-7 items-center gap-1 rounded-sm px-2 font-medium text-muted text-sm hover:bg-fill-ghost-hover"
          >
            Finished {finished.length}
            <DisclosureChevron open={showsFinished} />
          </button>
          {showsFinished && finished.map(row)}
        </section>
      )}
    </div>
  );
}
