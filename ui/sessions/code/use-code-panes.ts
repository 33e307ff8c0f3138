/*
 * Holds the content of a session's panes and opens the right pane when something calls for it.
 * Most actions follow one pattern: record what to show, in state or in a work queue, then open the
 * pane. Effects do the same for events nobody clicked in the session itself, such as a changed
 * artifact or a plan awaiting approval. Their dependencies are just the triggering value, so a
 * pane that the person closes isn't reopened by an unrelated render.
 */
import type { ArtifactSummary, WorkspaceSummary } from "@velmora/protocol/workspaces";
import { useEffect, useMemo, useRef, useState } from "react";
import { toastError } from "../../client/toast-error.ts";
import { useUiStore } from "../../client/ui-store.ts";
import {
  type ArtifactViewState,
  emptyArtifactView,
  latestArtifact,
} from "../../code-panes/artifact-view.ts";
import {
  canServeToBrowserPane,
  serveToBrowserPane,
} from "../../code-panes/browser/serve-to-browser-pane.ts";
import { useOpenPreviewResults } from "../../code-panes/browser/use-open-preview-results.ts";
import { availablePaneKinds } from "../../code-panes/dock/pane-kinds.ts";
import {
  noOpenFiles,
  type OpenFilesState,
  withOpenFile,
} from "../../code-panes/files/open-files.ts";
import { createWorkQueue } from "../../code-panes/work-queue.ts";
import type { SessionState } from "../../conversation/session-state.ts";
import { type FolderRoot, relativeToRoot } from "../../conversation/steps/file-paths.ts";
import type { Panes } from "./use-pane-layout.ts";

/** What the panes show, kept here so that it outlasts them, and the ways in which they open by themselves. */
export function useCodePanes(
  panes: Panes,
  live: SessionState,
  folder: WorkspaceSummary | undefined,
) {
  const root: FolderRoot = folder?.root ?? null;
  const [files, onFiles] = useState<OpenFilesState>(noOpenFiles);
  // Null stands for no particular task.
  const [shownTask, showTask] = useState<string | null>(null);
  const [artifactView, setArtifactView] = useState<ArtifactViewState>(emptyArtifactView);
  // Created once per mounted session, so work that is waiting survives renders. Commands and
  // folders have separate queues because a command is to be run and a folder is to be opened.
  const terminalWork = useMemo(
    () => ({ commands: createWorkQueue<string>(), folders: createWorkQueue<string>() }),
    [],
  );

  const openTasks = (taskId: string | null = null) => {
    showTask(taskId);
    panes.open("tasks");
  };
  const openTerminal = (dir: string) => {
    // Queued before the pane opens, so that a terminal that appears only now finds its work
    // waiting.
    terminalWork.folders.push(dir);
    panes.open("terminal");
  };
  const runInTerminal = (command: string) => {
    terminalWork.commands.push(command);
    panes.open("terminal");
  };
  const browserPages = useMemo(() => createWorkQueue<string>(), []);
  const showPage = (address: string) => {
    browserPages.push(address);
    panes.open("browser");
  };
  // Null when there is no available folder or when files can't be served to the browser pane.
  // Otherwise the file is served first and the resulting address goes to `showPage`; a failure
  // becomes a toast and opens no pane.
  const openInBrowser =
    folder?.available && canServeToBrowserPane()
      ? (path: string) => void serveToBrowserPane(folder.id, path).then(showPage).catch(toastError)
      : null;
  useOpenPreviewResults(live.messages, live.status === "ready", (target) => {
    // A preview result isn't a click, so it is dropped quietly where the browser pane doesn't
    // exist. A file is dropped too when `openInBrowser` is null.
    if (!availablePaneKinds.includes("browser")) return;
    if (target.kind === "url") showPage(target.url);
    else openInBrowser?.(target.path);
  });
  const openPath = (path: string) => {
    // With forward slashes throughout, `src\a.ts` and `src/a.ts` count as the same open file.
    const relative = relativeToRoot(path, root).replaceAll("\\", "/");
    onFiles((before) => withOpenFile(before, relative));
    panes.open("files");
  };
  const showArtifact = (artifactId: string) => {
    // Resets the version, since a version picked for one artifact means nothing for another. The
    // rest of the view is kept.
    setArtifactView((view) => ({ ...view, artifactId, version: null }));
    panes.open("artifact");
  };

  // The gallery of all artifacts leads here.
  const asked = useUiStore(({ artifact }) =>
    artifact && artifact.sessionId === live.session?.id ? artifact.artifactId : null,
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each that is asked for
  useEffect(() => {
    if (!asked) return;
    showArtifact(asked);
    // The request is used up here, so that it doesn't open the pane again later and the same
    // artifact can be asked for anew.
    useUiStore.getState().closeArtifact();
  }, [asked]);

  const changed = useChangedArtifact(live);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each change
  useEffect(() => {
    if (changed) showArtifact(changed.id);
  }, [changed]);

  const { pending } = live;
  const tool = (pending?.payload as { tool?: string } | undefined)?.tool;
  // The request's id, not a flag, drives the effect: a second plan has a new id and opens the pane
  // again, even right after the first.
  const planRequest = tool === "ExitPlanMode" ? pending?.id : undefined;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each plan
  useEffect(() => {
    if (planRequest) panes.open("plan");
  }, [planRequest]);

  // Left undefined while the pane is hidden, so that `toggle` brings an artifact into view instead
  // of closing a pane nobody sees.
  const shown = panes.isVisible("artifact")
    ? latestArtifact(live.artifacts, artifactView.artifactId)?.id
    : undefined;
  return {
    openTasks,
    openPath,
    runInTerminal,
    artifactPane: {
      shown: shown ?? null,
      toggle: (id: string) => (id === shown ? panes.close("artifact") : showArtifact(id)),
    },
    /** What each pane gets. */
    content: {
      files,
      onFiles,
      shownTask,
      showTask,
      terminalWork,
      openTerminal,
      browserPages,
      openInBrowser,
      artifactView,
      // Merges into the latest state, so two partial changes in a row don't undo each other.
      onArtifactView: (change: Partial<ArtifactViewState>) =>
        setArtifactView((view) => ({ ...view, ...change })),
    },
  };
}

/** The artifact that was made or changed last, since the conversation was opened. */
function useChangedArtifact({ status, artifacts }: SessionState): ArtifactSummary | undefined {
  // Null until the session is first ready, which tells a missing baseline from an empty set of
  // artifacts.
  const known = useRef<SessionState["artifacts"] | null>(null);
  const [changed, setChanged] = useState<ArtifactSummary>();
  useEffect(() => {
    if (status !== "ready") return;
    const before = known.current;
    known.current = artifacts;
    // The first ready state only sets the baseline, so artifacts that already existed don't open
    // the pane on loading.
    if (!before || before === artifacts) return;
    // Compares by identity. If `b` was replaced and `c` added while `a` is the same object, `b`
    // and `c` are news and `latestArtifact` picks between them. Removed artifacts aren't looked
    // at.
    const news = Object.entries(artifacts).filter(([id, artifact]) => before[id] !== artifact);
    if (news.length > 0) setChanged(latestArtifact(Object.fromEntries(news), null));
  }, [status, artifacts]);
  return changed;
}
