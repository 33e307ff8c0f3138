import { useNavigate, useParams } from "@tanstack/react-router";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { useState } from "react";
import { useIsUnifiedChat } from "../client/app-info.ts";
import { isSidePanel } from "../client/platform.ts";
import { useWorkspaces } from "../client/workspace-queries.ts";
import type { ComposerCommand } from "../composer/composer-command.ts";
import { PermissionModeMenu } from "../composer/permissions/permission-mode-menu.tsx";
import {
  chatPermissionMode,
  chatPermissionModes,
} from "../composer/permissions/permission-modes.ts";
import { usePermissionMode } from "../composer/permissions/use-permission-mode.ts";
import { btwCommand } from "./commands/btw-command.ts";
import { goalCommand } from "./commands/goal-command.ts";
import { announceLoops, loopCommand } from "./commands/loop-command.ts";
import { OutputFiles } from "./files/output-files.tsx";
import { useOutputFiles } from "./files/use-output-files.ts";
import { FolderChip } from "./folder/folder-chip.tsx";
import { ConversationLayout } from "./frame/conversation-layout.tsx";
import { CoworkOffer } from "./frame/cowork-offer.tsx";
import { LoadFailure } from "./frame/load-failure.tsx";
import { SessionComposer } from "./frame/session-composer.tsx";
import { SessionHeader } from "./frame/session-header.tsx";
import { SessionLine } from "./frame/session-line.tsx";
import { TaskAside } from "./frame/task-aside.tsx";
import { type Beside, useBeside } from "./frame/use-beside.ts";
import { useFolderRefresh } from "./frame/use-folder-refresh.ts";
import { useSessionChoices } from "./frame/use-session-choices.ts";
import { useSessionModel } from "./frame/use-session-model.ts";
import { type SessionPage, useSessionPage } from "./frame/use-session-page.ts";
import { TemporaryChatHeader } from "./home/temporary-chat-header.tsx";

/** One conversation, live, with the box to go on with it. */
export default function ChatPage() {
  const { sessionId = "" } = useParams({ strict: false }) as { sessionId?: string };
  const page = useSessionPage(sessionId);
  const navigate = useNavigate();
  const { live, session, busy } = page;
  // Where tasks live among the chats, a chat can work in a folder.
  const canHaveFolder = useIsUnifiedChat() && !session?.temporary;
  const { data: workspaces } = useWorkspaces();
  const folder = canHaveFolder
    ? workspaces?.find(({ id }) => id === session?.workspaceId)
    : undefined;
  useFolderRefresh(folder?.id, live, busy);
  const files = useOutputFiles(live, folder?.root ?? null, busy);
  const beside = useBeside(sessionId, folder);
  if (live.status === "error") return <LoadFailure message={live.error} />;

  const hasProgress =
    live.todos.length > 0 ||
    live.tasks.some(({ status }) => status === "running") ||
    files.all.length > 0;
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

interface ChatComposerProps {
  sessionId: string;
  page: SessionPage;
  beside: Beside;
  canHaveFolder: boolean;
  folder: WorkspaceSummary | undefined;
}

function ChatComposer(props: ChatComposerProps) {
  const { sessionId, page, canHaveFolder } = props;
  const { session, coop, isGuest } = page;
  const [isModelOpen, setIsModelOpen] = useState(false);
  const model = useSessionModel(session, coop);
  const choices = useSessionChoices(isGuest ? null : session);
  const [mode, chooseMode] = usePermissionMode(session);
  const commands = useChatCommands(props, () => setIsModelOpen(true));

  return (
    <SessionComposer
      sessionId={sessionId}
      page={page}
      mode="chat"
      {...choices}
      model={model}
      modelOpen={isModelOpen}
      onModelOpenChange={setIsModelOpen}
      above={<SessionLine sessionId={sessionId} page={page} showsGoal={canHaveFolder} />}
      commands={commands}
      footerStart={
        canHaveFolder &&
        !isGuest && (
          <PermissionModeMenu
            value={chatPermissionMode(mode)}
            modes={chatPermissionModes}
            hint={false}
            onChange={chooseMode}
          />
        )
      }
      footerCenter={
        session?.temporary
          ? "Deleted when you leave · AI can make mistakes."
          : "AI can make mistakes."
      }
    />
  );
}

/** What the message box of a chat does by itself when it is asked with a slash. */
function useChatCommands(
  { sessionId, page, beside, canHaveFolder, folder }: ChatComposerProps,
  openModels: () => void,
): ComposerCommand[] {
  const navigate = useNavigate();
  const { live, session, outbox } = page;
  const clear = () => {
    if (session?.temporary) return navigate({ to: "/", search: { temporary: true } });
    if (session?.projectId)
      return navigate({ to: "/projects/$projectId", params: { projectId: session.projectId } });
    return navigate({ to: "/" });
  };
  return [
    { name: "clear", description: "Start a new session", run: clear },
    { name: "model", description: "Choose the model", run: openModels },
    ...(canHaveFolder ? [loopCommand(sessionId, () => announceLoops(live.tasks, "chat"))] : []),
    ...(folder ? [goalCommand(sessionId, session?.goal, (text) => void outbox.send(text))] : []),
    btwCommand(page, beside.ask),
  ];
}
