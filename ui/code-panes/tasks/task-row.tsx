/*
 * Draws one background task as a row: title, kind, state, duration, and buttons to open or stop
 * it. The task's status steers the rest, since a running task gets a ticking clock and, for those
 * who may manage tasks, a stop button, while an ended one shows its outcome. Stopping goes through
 * a hook whose progress and error come back into the same row.
 */
import type { BackgroundTask } from "@velmora/protocol/domain";
import { Square } from "lucide-react";
import { useNowTicker } from "../../client/use-now-ticker.ts";
import { taskStatusLabel } from "../../conversation/steps/background-tasks.ts";
import { classNames } from "../../kit/class-names.ts";
import { IconButton } from "../../kit/icon-button.tsx";
import { TextButton } from "../../kit/text-button.tsx";
import { AgentTaskSummary } from "./agent-task.tsx";
import { LoopTaskDetails } from "./loop-task.tsx";
import { formatTaskDuration } from "./task-duration.ts";
import { useCanManageTasks } from "./use-can-manage-tasks.ts";
import { useStopTask } from "./use-stop-task.ts";

/**
 * The satisfies clause makes a new task kind fail to compile until it has its entry here, so the
 * lookup by task.kind can't miss.
 */
const taskKinds = {
  command: { label: "Bash", open: "View output" },
  agent: { label: "Agent", open: "View transcript" },
  loop: { label: "Loop", open: "View loop" },
} as const satisfies Record<BackgroundTask["kind"], object>;

export interface TaskRowProps {
  /**
   * The conversation that owns the task, used for stopping it. An agent task may carry a sessionId
   * of its own, and the summary reads that one.
   */
  sessionId: string;
  task: BackgroundTask;
  /** Shows all of it. */
  onOpen?: () => void;
}

/** One thing that the agent runs beside the conversation. */
export function TaskRow({ sessionId, task, onOpen }: TaskRowProps) {
  const running = task.status === "running";
  const now = useNowTicker(running);
  const canManage = useCanManageTasks();
  const { stop, stopping, error } = useStopTask(sessionId, task.id);
  const kind = taskKinds[task.kind];
  // Without an end time the row measures up to now, so the figure grows while the task runs and
  // freezes once endedAt is set.
  const duration = formatTaskDuration((task.endedAt ?? now) - task.startedAt);
  // The agent summary needs both a running task and its own session, while loop details stay after
  // the loop has ended.
  return (
    <div className="flex items-start gap-2 px-4 py-2">
      <div className="min-w-0 flex-1">
        <p title={task.title} className="truncate">
          {task.title}
        </p>
        <p className="text-muted text-sm tabular-nums">
          {kind.label}
          {task.background && " · Background"}
          {!running && " · "}
          {!running && (
            <span className={classNames(task.status === "failed" && "text-danger-text")}>
              {taskStatusLabel(task)}
            </span>
          )}
          {` · ${duration}`}
        </p>
        {task.kind === "agent" && running && task.sessionId && (
          <AgentTaskSummary sessionId={task.sessionId} />
        )}
        {task.kind === "loop" && <LoopTaskDetails task={task} />}
        {onOpen && (
          <TextButton
            className="text-sm"
            aria-label={`${kind.open}: ${task.title}`}
            onClick={onOpen}
          >
            {kind.open}
          </TextButton>
        )}
        {error && (
          <p role="alert" className="text-danger-text text-sm">
            {error}
          </p>
        )}
      </div>
      {running && canManage && (
        <IconButton
          size="sm"
          icon={Square}
          label={`Stop ${task.title}`}
          tooltip="top"
          disabled={stopping}
          aria-busy={stopping}
          onClick={stop}
        />
      )}
    </div>
  );
}
