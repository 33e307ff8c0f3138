/*
 * Lays out a session's page: header, transcript and composer on one side, the dock of panes on the
 * other. `useSessionPage` supplies the live session and the composer's handle, `usePaneLayout`
 * decides which panes are open, and `useCodePanes` builds on both to hold what the panes show.
 * State that the composer, transcript and panes share is created here and handed down, so an
 * action in one place can open a pane in another. Hooks come first, then the exit for a failed
 * load, then values derived from the layout, then the markup.
 */
import { useRef } from "react";
import { keepAwake, useKeptAwake } from "../../client/keep-awake.ts";
import { desktopBridge } from "../../client/platform.ts";
import { useWorkspaces } from "../../client/workspace-queries.ts";
import { DockSplitter } from "../../code-panes/dock/dock-splitter.tsx";
import { NeedsInputLink } from "../../code-panes/dock/needs-input-link.tsx";
import { PaneDock } from "../../code-panes/dock/pane-dock.tsx";
import { dockWidthCss } from "../../code-panes/dock/pane-geometry.ts";
import { availablePaneKinds, guestPaneKinds } from "../../code-panes/dock/pane-kinds.ts";
import { PaneToggles } from "../../code-panes/dock/pane-toggles.tsx";
import { PaneContent } from "../../code-panes/pane-content.tsx";
import { useSideChats } from "../../code-panes/side-chats/use-side-chats.ts";
import { RunningTasksChip } from "../../code-panes/tasks/running-tasks-chip.tsx";
import { isMyApproval } from "../../conversation/coop/whose.ts";
import { StatusLine } from "../../conversation/status-line.tsx";
import { ActivitySteps } from "../../conversation/steps/activity-steps.tsx";
import { TaskListBar } from "../../conversation/steps/task-list-bar.tsx";
import { TranscriptViewContext } from "../../conversation/transcript-view.ts";
import { TranscriptColumn } from "../../conversation/turn/transcript-column.tsx";
import { classNames } from "../../kit/class-names.ts";
import { FileDropZone } from "../../kit/file-drop-zone.tsx";
import { LoadFailure } from "../frame/load-failure.tsx";
import { useFolderRefresh } from "../frame/use-folder-refresh.ts";
import { useSessionPage } from "../frame/use-session-page.ts";
import { CodeComposer } from "./code-composer.tsx";
import { CodeSessionContexts } from "./code-session-contexts.tsx";
import { CodeSessionHeader } from "./code-session-header.tsx";
import { RewindDialog } from "./rewind/rewind-dialog.tsx";
import { useRewind } from "./rewind/use-rewind.ts";
import { TranscriptViewMenu } from "./transcript-view-menu.tsx";
import { useCodePanes } from "./use-code-panes.ts";
import { usePaneLayout } from "./use-pane-layout.ts";
import { useTranscriptView } from "./use-transcript-view.ts";

/** Below this, the title would have to make way for the panes' buttons. */
const roomForTogglesPx = 360;

/** The coding agent at work in a folder, with panes beside it. */
export function CodeSession({ sessionId }: { sessionId: string }) {
  // The composer's ref in `page` is read at the moment of each call below, with `?.`, so focusing,
  // mentioning a path or setting text does nothing while no composer is mounted.
  const page = useSessionPage(sessionId);
  const { live, session, coop, isGuest, outbox, attachments, scroll } = page;
  // The callback is where focus goes when a pane closes and no button for it can take the focus.
  const panes = usePaneLayout(sessionId, () => page.composer.current?.focus());
  // Gives the splitter's preview direct access to the dock's element, so that dragging can change
  // its width without a render.
  const dock = useRef<HTMLDivElement>(null);

  const { data: workspaces } = useWorkspaces();
  const folder = workspaces?.find(({ id }) => id === session?.workspaceId);
  // Undefined while the workspaces load, when the session's folder isn't among them, and when the
  // folder isn't available. The header and the panes still get `folder` itself, so they can show a
  // folder that can't be used.
  const workspaceId = folder?.available ? folder.id : undefined;
  useFolderRefresh(workspaceId, live, session?.status === "running");
  // The view is also the `key` of the transcript column, so choosing another one mounts the column
  // anew instead of updating it. The hook gets the same `scroll` as the column.
  const [view, chooseView] = useTranscriptView(scroll);
  const shown = useCodePanes(panes, live, folder);
  // Called without an argument this shows no particular task. That is why the handlers below wrap
  // it in arrow functions: passed directly, it could receive an event or a count as its task id.
  const { openTasks } = shown;
  // Held here rather than in the side pane, because the composer can start a side chat while that
  // pane is closed. Both work on the same object.
  const sideChats = useSideChats(sessionId);
  // A list of session ids, so the toggle below is on exactly when this session's id is in it.
  const keptAwake = useKeptAwake();
  const rewind = useRewind(sessionId);

  // This return has to stay below every hook call. React needs the same hooks in the same order on
  // each render, and the status can turn to an error after the session was shown.
  if (live.status === "error") return <LoadFailure message={live.error} />;

  const { layout, sheet } = panes;
  // `layout` is already fitted to the window, so it may have fewer columns than the person has
  // open.
  const hasDock = layout.columns.length > 0;
  // True when the dock leaves no room for the transcript: as a sheet over everything, or with one
  // pane maximized. The transcript then becomes inert but stays mounted. Under a sheet it keeps
  // its size, while beside a maximized pane it shrinks to no width. The splitter goes away in both
  // cases.
  const covers = hasDock && (sheet || layout.maximized !== null);
  // Feeds both the toggles and the chip under the transcript. With two tasks running and one
  // finished it is 2; at 0 the chip is left out.
  const running = live.tasks.filter(({ status }) => status === "running").length;
  // In a shared session an approval can be somebody else's to give, so a pending request alone
  // doesn't bring up the link.
  const isAsked = live.pending !== null && isMyApproval(live.pending, coop);

  // A body width of 0 doesn't fold the toggles, so they don't collapse before there is a
  // measurement; 300 folds them and 360 doesn't. The dock has an explicit width only beside a
  // visible transcript, since a covering dock gets its size from its classes. The rewind dialog
  // takes its `key` from `useRewind`, which lets its choice start afresh.
  return (
    <CodeSessionContexts page={page} folder={folder} panes={shown}>
      <FileDropZone
        onFiles={(files) => attachments.add(files)}
        className="flex min-h-0 min-w-0 flex-1 flex-col"
      >
        <CodeSessionHeader
          session={session}
          folder={folder}
          onShowChanges={() => panes.open("diff")}
        >
          <TranscriptViewMenu value={view} onChange={chooseView} />
          <PaneToggles
            open={panes.openPanes}
            available={isGuest ? guestPaneKinds : availablePaneKinds}
            folded={panes.bodyWidth > 0 && panes.bodyWidth < roomForTogglesPx}
            onToggle={panes.toggle}
            onOpen={(pane) => (pane === "tasks" ? openTasks() : panes.open(pane))}
            runningTasks={running}
            keepAwake={
              desktopBridge && !isGuest
                ? { on: keptAwake.includes(sessionId), set: (on) => keepAwake.set(sessionId, on) }
                : null
            }
            buttonRef={panes.buttonRef}
          />
        </CodeSessionHeader>
        <div ref={panes.bodyRef} className="relative flex min-h-0 flex-1">
          <div
            id={`code-transcript-${sessionId}`}
            inert={covers}
            className={classNames(
              "flex min-w-0 flex-col",
              covers && !sheet ? "w-0 overflow-hidden" : "flex-1",
            )}
          >
            <div className="vm-dense flex min-h-0 flex-1 flex-col">
              <TranscriptViewContext value={view}>
                <TranscriptColumn
                  key={view}
                  sessionId={sessionId}
                  live={live}
                  scroll={scroll}
                  loadingLabel="Loading session"
                  onQuote={page.quote}
                  activity={ActivitySteps}
                  status={<StatusLine sessionId={sessionId} />}
                  outbox={outbox.actions}
                  rewind={rewind.atMessages}
                  footer={
                    (isAsked || running > 0) && (
                      <div className="flex flex-wrap items-center gap-3">
                        {isAsked && <NeedsInputLink />}
                        {running > 0 && (
                          <RunningTasksChip count={running} onOpen={() => openTasks()} />
                        )}
                      </div>
                    )
                  }
                />
              </TranscriptViewContext>
            </div>
            <div className="mx-auto flex w-full max-w-[calc(var(--vm-transcript-max)+48px)] flex-col gap-2 px-6 pb-4 narrow:px-2 narrow:pb-2">
              <TaskListBar todos={live.todos} running={page.busy} />
              <CodeComposer
                sessionId={sessionId}
                page={page}
                workspaceId={workspaceId}
                openPlan={() => panes.open("plan")}
                openTasks={() => openTasks()}
                askBeside={(question) => {
                  // The pane opens first, so the answer has a place to appear. The composer gets
                  // back whatever starting the chat returns.
                  panes.open("side");
                  return sideChats.start(question);
                }}
                openRewind={() => rewind.openAt(null)}
              />
            </div>
          </div>
          {hasDock && !covers && (
            <DockSplitter
              sessionId={sessionId}
              layout={layout}
              width={panes.bodyWidth}
              dispatch={panes.dispatch}
              onPreview={(share) => {
                // Draws the dragged share straight onto the element and leaves the layout state
                // alone. The width comes from the same `dockWidthCss` as in a render, with just
                // `dock` replaced, so preview and final width agree.
                if (dock.current)
                  dock.current.style.width = dockWidthCss({ ...layout, dock: share });
              }}
            />
          )}
          {hasDock && (
            <div
              ref={dock}
              style={covers ? undefined : { width: dockWidthCss(layout) }}
              className={classNames(
                "shrink-0",
                sheet ? "absolute inset-0 z-10 bg-background" : "pr-2 pb-2",
                covers && !sheet && "flex-1",
              )}
            >
              <PaneDock
                layout={layout}
                sheet={sheet}
                dispatch={panes.dispatch}
                onClose={panes.close}
                renderPane={(frame) => (
                  <PaneContent
                    frame={frame}
                    sessionId={sessionId}
                    session={session}
                    folder={folder}
                    isGuest={isGuest}
                    busy={page.busy}
                    messages={live.messages}
                    todos={live.todos}
                    tasks={live.tasks}
                    artifacts={live.artifacts}
                    sideChats={sideChats}
                    {...shown.content}
                    mention={(path) => page.composer.current?.mention(path)}
                  />
                )}
              />
            </div>
          )}
        </div>
      </FileDropZone>
      <RewindDialog
        key={rewind.key}
        {...rewind.dialog}
        sessionId={sessionId}
        messages={live.messages}
        root={folder?.root ?? null}
        onConversationRewound={(text) => page.composer.current?.setText(text)}
      />
    </CodeSessionContexts>
  );
}
