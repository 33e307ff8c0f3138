/*
 * Shows either the list of background tasks or one task in detail, depending on whether
 * `shownTask` names a task that is in `tasks`. Opening a row and going back both run through
 * `showTask`, so the choice lives with the caller and not in this pane. The detail view is keyed
 * by task, which gives another task fresh state.
 */
import type { BackgroundTask } from "@velmora/protocol/domain";
import { ArrowLeft, ListX } from "lucide-react";
import { rpcClient } from "../client/rpc-client.ts";
import { IconButton } from "../kit/icon-button.tsx";
import { PaneFrame, PaneTitle } from "./dock/pane-frame.tsx";
import type { PaneContentProps } from "./pane-files.ts";
import { AgentTaskView } from "./tasks/agent-task.tsx";
import { BackgroundTaskList } from "./tasks/background-task-list.tsx";
import { CommandTaskView } from "./tasks/command-task-view.tsx";
import { LoopTaskView } from "./tasks/loop-task.tsx";
import { useCanManageTasks } from "./tasks/use-can-manage-tasks.ts";

const title = "Background tasks";

export default function BackgroundTasksPane(props: PaneContentProps) {
  const { frame, sessionId, tasks, shownTask, showTask } = props;
  const canManage = useCanManageTasks();
  // An id that is no longer in the list finds nothing, and the pane falls back to the list.
  const task = tasks.find(({ id }) => id === shownTask);
  if (task) {
    return (
      <PaneFrame
        frame={frame}
        title={title}
        actions=""
        start={
          <>
            <IconButton
              size="xs"
              icon={ArrowLeft}
              label="Back to background tasks"
              onClick={() => showTask(null)}
            />
            <PaneTitle>{task.title}</PaneTitle>
          </>
        }
      >
        <div className="flex min-h-0 flex-1 flex-col overflow-y-auto">
          <TaskView key={task.id} sessionId={sessionId} task={task} />
        </div>
      </PaneFrame>
    );
  }
  // Whatever isn't running counts as finished, however it ended; without such a task there is
  // nothing to clear.
  const hasFinished = tasks.some(({ status }) => status !== "running");
  return (
    <PaneFrame
      frame={frame}
      title={title}
      actions={
        canManage ? (
          <IconButton
            size="xs"
            icon={ListX}
            label="Clear finished tasks"
            disabled={!hasFinished}
            onClick={() => rpcClient.call("tasks.clear", { sessionId }).catch(() => {})}
          />
        ) : (
          ""
        )
      }
    >
      <BackgroundTaskList sessionId={sessionId} tasks={tasks} onShow={showTask} />
    </PaneFrame>
  );
}

function TaskView({ sessionId, task }: { sessionId: string; task: BackgroundTask }) {
  // An agent task brings the id of its own session, so the pane's session isn't passed on.
  if (task.kind === "agent") return <AgentTaskView task={task} />;
  if (task.kind === "loop") return <LoopTaskView sessionId={sessionId} task={task} />;
  // The fallback: a kind other than agent or loop is drawn as a command.
  return <CommandTaskView sessionId={sessionId} task={task} />;
}
