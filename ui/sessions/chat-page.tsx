/*
 * Puts a chat's page together from the live session, its folder if it has one, and what is opened
 * beside it. The session page and the folder feed the other hooks, and ConversationLayout receives
 * the finished parts as header, footer, aside and composer. A temporary chat gets a header of its
 * own and no folder.
 */
import { useNavigate, useParams } from "@tanstack/react-router";
import { useIsUnifiedChat } from "../client/app-info.ts";
import { isSidePanel } from "../client/platform.ts";
import { useWorkspaces } from "../client/workspace-queries.ts";
import { ChatComposer } from "./chat/chat-composer.tsx";
import { OutputFiles } from "./files/output-files.tsx";
import { useOutputFiles } from "./files/use-output-files.ts";
import { FolderChip } from "./folder/folder-chip.tsx";
import { ConversationLayout } from "./frame/conversation-layout.tsx";
import { CoworkOffer } from "./frame/cowork-offer.tsx";
import { LoadFailure } from "./frame/load-failure.tsx";
import { SessionHeader } from "./frame/session-header.tsx";
import { TaskAside } from "./frame/task-aside.tsx";
import { useBeside } from "./frame/use-beside.ts";
import { useFolderRefresh } from "./frame/use-folder-refresh.ts";
import { useSessionPage } from "./frame/use-session-page.ts";
import { TemporaryChatHeader } from "./home/temporary-chat-header.tsx";

/** One conversation, live, with the box to go on with it. */
export default function ChatPage() {
  const { sessionId = "" } = useParams({ strict: false }) as { sessionId?: string };
  // The live state, session and busy flag used below come from this one object, which is also
  // handed on whole to the layout and composer.
  const page = useSessionPage(sessionId);
  const navigate = useNavigate();
  const { live, session, busy } = page;
  // Where tasks live among the chats, a chat can work in a folder.
  const canHaveFolder = useIsUnifiedChat() && !session?.temporary;
  const { data: workspaces } = useWorkspaces();
  // Stays undefined while the workspaces load or when none has the session's id. The chip, the
  // output files and the aside are then left out.
  const folder = canHaveFolder
    ? workspaces?.find(({ id }) => id === session?.workspaceId)
    : undefined;
  useFolderRefresh(folder?.id, live, busy);
  const files = useOutputFiles(live, folder?.root ?? null, busy);
  const beside = useBeside(sessionId, folder);
  // Has to stay below the hooks, since React needs them called in the same order on each render,
  // whether loading failed or not.
  if (live.status === "error") return <LoadFailure message={live.error} />;

  const hasProgress =
    live.todos.length > 0 ||
    live.tasks.some(({ status }) => status === "running") ||
    files.all.length > 0;
  // This and the output files exclude each other: the offer needs `canHaveFolder` to be false, and
  // then `folder` is undefined. `session` is tested too, so nothing is offered before it is there.
  const offersCowork = !canHaveFolder && session && !session.temporary && !page.isGuest;
  return (
    <ConversationLayout
      sessionId={sessionId}
      page={page}
      folder={folder}
      beside={beside}
      loadingLabel="Loading conversation"
      header={
        isSidePanel ? null : session?.temporary ? (
          <TemporaryChatHeader onLeave={() => navigate({ to: "/" })} />
        ) : (
          <SessionHeader session={session}>
            {folder && !folder.scratch && <FolderChip folder={folder} session={session} />}
          </SessionHeader>
        )
      }
      footer={
        offersCowork ? (
          <CoworkOffer
            sessionId={sessionId}
            messages={live.messages}
            running={busy || live.outbox.length > 0}
          />
        ) : (
          folder &&
          !live.pending &&
          files.ofTurn.length > 0 && (
            <OutputFiles files={files.ofTurn} folder={folder} onOpen={beside.openFile} />
          )
        )
      }
      aside={
        folder &&
        hasProgress && (
          <TaskAside
            quietProgress
            sessionId={sessionId}
            page={page}
            folder={folder}
            files={files.all}
            onOpen={beside.openFile}
          />
        )
      }
      composer={
        <ChatComposer
          sessionId={sessionId}
          page={page}
          beside={beside}
          canHaveFolder={canHaveFolder}
          folder={folder}
        />
      }
    />
  );
}
