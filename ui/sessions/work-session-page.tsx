/*
 * Lays out one running or finished task from its session id. The page hook supplies the live
 * state, the stored session and whether it is busy; the folder is then looked up from the session
 * and drives the file list, the side panel and the refresh. The layout receives all of these as
 * slots, and those that need a folder stay empty without one.
 */
import { useParams } from "@tanstack/react-router";
import { useWorkspaces } from "../client/workspace-queries.ts";
import { TaskSteps } from "../conversation/steps/activity-steps.tsx";
import { OutputFiles } from "./files/output-files.tsx";
import { useOutputFiles } from "./files/use-output-files.ts";
import { FolderChip } from "./folder/folder-chip.tsx";
import { ConversationLayout } from "./frame/conversation-layout.tsx";
import { LoadFailure } from "./frame/load-failure.tsx";
import { SessionHeader } from "./frame/session-header.tsx";
import { SessionLine } from "./frame/session-line.tsx";
import { TaskAside } from "./frame/task-aside.tsx";
import { useBeside } from "./frame/use-beside.ts";
import { useFolderRefresh } from "./frame/use-folder-refresh.ts";
import { useSessionPage } from "./frame/use-session-page.ts";
import { TaskComposer } from "./work/task-composer.tsx";

/** A longer task: what the agent does, how far it is and what it makes. */
export default function WorkSessionPage() {
  const { sessionId = "" } = useParams({ strict: false }) as { sessionId?: string };
  const page = useSessionPage(sessionId);
  const { live, session, busy } = page;
  const { data: workspaces } = useWorkspaces();
  // Undefined while either query is loading and also when the session's workspace isn't in the
  // list, so each use below has to allow for that.
  const folder = workspaces?.find(({ id }) => id === session?.workspaceId);
  // Driven by the session's own status, whereas the file list below goes by the page's busy flag.
  useFolderRefresh(folder?.id, live, session?.status === "running");
  // Yields two lists: the turn's files go in the footer once nothing is pending, and all of them
  // go in the side panel.
  const files = useOutputFiles(live, folder?.root ?? null, busy);
  const beside = useBeside(sessionId, folder);
  // Comes after the hooks so that their order holds when a session changes into the error state.
  if (live.status === "error") return <LoadFailure message={live.error} />;

  return (
    <ConversationLayout
      sessionId={sessionId}
      page={page}
      folder={folder}
      beside={beside}
      loadingLabel="Loading task"
      activity={TaskSteps}
      header={
        <SessionHeader session={session}>
          {folder && <FolderChip folder={folder} session={session} />}
        </SessionHeader>
      }
      footer={
        folder &&
        !live.pending &&
        files.ofTurn.length > 0 && (
          <OutputFiles files={files.ofTurn} folder={folder} onOpen={beside.openFile} />
        )
      }
      aside={
        folder && (
          <TaskAside
            sessionId={sessionId}
            page={page}
            folder={folder}
            files={files.all}
            onOpen={beside.openFile}
          />
        )
      }
      line={<SessionLine sessionId={sessionId} page={page} />}
      composer={<TaskComposer sessionId={sessionId} page={page} beside={beside} folder={folder} />}
    />
  );
}
