/*
 * Shows a task's progress in four parts: the live view, the planned steps, the running background
 * tasks and the output files. Steps and tasks come from the page's live state, while the files and
 * their folder are passed in. The output section is permanent and explains itself when empty; the
 * background section vanishes when nothing runs.
 */
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import type { ReactNode } from "react";
import type { WorkspaceFileName } from "../../client/workspace-files.ts";
import { TaskRow } from "../../code-panes/tasks/task-row.tsx";
import { TodoList } from "../../conversation/steps/todo-list.tsx";
import { OutputFileRow } from "../files/output-files.tsx";
import { LiveView } from "../live/live-view.tsx";
import type { SessionPage } from "./use-session-page.ts";

export interface TaskAsideProps {
  sessionId: string;
  page: SessionPage;
  folder: WorkspaceSummary;
  /** What the whole conversation made in it. */
  files: readonly WorkspaceFileName[];
  /**
   * Gets the clicked file; what opening means is left to the page.
   */
  onOpen: (file: WorkspaceFileName) => void;
  /** Says nothing of steps while there are none. */
  quietProgress?: boolean;
}

/** How the agent's task goes: what it sees, plans, runs and makes. */
export function TaskAside(props: TaskAsideProps) {
  // Without quietProgress the progress section stays even when there are no steps, and its text
  // depends on busy: steps are still to come, or the task listed none.
  const { sessionId, page, folder, files, onOpen, quietProgress = false } = props;
  const { live, busy } = page;
  const { todos } = live;
  // Feeds the note beside the heading: with three steps and one completed it reads 1 of 3. Without
  // steps there is no note.
  const done = todos.filter(({ status }) => status === "completed").length;
  // Finished tasks drop out here, so the section lists just what still goes on.
  const running = live.tasks.filter(({ status }) => status === "running");
  return (
    <aside aria-label="Task progress" className="flex flex-col gap-6">
      <LiveView sessionId={sessionId} busy={busy} />
      {(todos.length > 0 || !quietProgress) && (
        <Section title="Progress" note={todos.length > 0 && `${done} of ${todos.length}`}>
          {todos.length > 0 ? (
            <TodoList todos={todos} running={busy} wrap />
          ) : (
            <p className="text-muted">
              {busy
                ? "The steps show here once the task is planned."
                : "This task listed no steps."}
            </p>
          )}
        </Section>
      )}
      {running.length > 0 && (
        <Section title="Background">
          <div className="-mx-4">
            {running.map((task) => (
              <TaskRow key={task.id} sessionId={sessionId} task={task} />
            ))}
          </div>
        </Section>
      )}
      <Section title="Output files">
        {files.map((file) => (
          <OutputFileRow key={file.path} file={file} folder={folder} onOpen={onOpen} />
        ))}
        {files.length === 0 && (
          <p className="text-muted">Files the task creates or changes show here.</p>
        )}
      </Section>
    </aside>
  );
}

interface SectionProps {
  title: string;
  /**
   * May be false, which is what the progress section passes when it has no steps; the heading then
   * leaves out the span.
   */
  note?: ReactNode;
  children: ReactNode;
}

/**
 * The title doubles as the accessible name of the section, so it should be distinct within the
 * aside.
 */
const Section = ({ title, note, children }: SectionProps) => (
  <section aria-label={title} className="flex flex-col gap-1">
    <h2 className="flex h-6 items-center gap-2 font-name">
      {title}
      {note && <span className="font-normal text-muted text-sm tabular-nums">{note}</span>}
    </h2>
    {children}
  </section>
);
