/*
 * Shows a loop task: the message it sends, its schedule and, while it runs, the rules for its end
 * and a stop button. The button appears only for somebody who may manage tasks. The schedule line
 * is a component of its own, so its ticking clock redraws that line and not the whole view.
 */
import type { BackgroundTask } from "@velmora/protocol/domain";
import { LOOP_MAX_AGE_MS, LOOP_MAX_RUNS } from "@velmora/protocol/loops";
import { useNowTicker } from "../../client/use-now-ticker.ts";
import { taskStatusLabel } from "../../conversation/steps/background-tasks.ts";
import { Button } from "../../kit/button.tsx";
import { ExpandableText } from "./expandable-text.tsx";
import { loopScheduleText } from "./task-duration.ts";
import { useCanManageTasks } from "./use-can-manage-tasks.ts";
import { useStopTask } from "./use-stop-task.ts";

/**
 * Without a locale the format follows the person's own settings; it is built once and shared by
 * all loop views.
 */
const endFormat = new Intl.DateTimeFormat(undefined, {
  weekday: "short",
  day: "numeric",
  month: "short",
  hour: "numeric",
  minute: "2-digit",
});

/** How often it runs, and when next. */
export function LoopTaskDetails({ task }: { task: BackgroundTask }) {
  const running = task.status === "running";
  const now = useNowTicker(running);
  // A task without loop data has no schedule to tell. The ticker above is a hook and has to run
  // before this return.
  if (!task.loop) return null;
  return <p className="text-muted text-sm">{loopScheduleText(task.loop, running, now)}</p>;
}

export function LoopTaskView({ sessionId, task }: { sessionId: string; task: BackgroundTask }) {
  const running = task.status === "running";
  // The error is drawn whether or not the loop still runs, so a failed stop stays visible even if
  // the button goes away.
  const { stop, stopping, error } = useStopTask(sessionId, task.id);
  const canManage = useCanManageTasks();
  return (
    <div className="flex flex-col items-start gap-3 p-4">
      <p className="text-secondary">
        {running
          ? "Sends this as your message:"
          : `${taskStatusLabel(task)}. It sent this as your message:`}
      </p>
      <ExpandableText text={task.title} />
      <LoopTaskDetails task={task} />
      {running && (
        <p className="text-muted text-sm">
          A run that comes due while the session is busy waits until it is idle. Stopping a response
          keeps the loop: its next run comes a full interval after the Stop. The loop ends after{" "}
          {LOOP_MAX_RUNS} runs or on {endFormat.format(task.startedAt + LOOP_MAX_AGE_MS)}, when you
          stop it or delete the session, and when Velmora’s backend restarts.
        </p>
      )}
      {running && canManage && (
        <Button loading={stopping} onClick={stop}>
          Stop loop
        </Button>
      )}
      {error && (
        <p role="alert" className="text-danger-text">
          {error}
        </p>
      )}
    </div>
  );
}
