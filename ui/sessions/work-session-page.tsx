import { useNavigate, useParams } from "@tanstack/react-router";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { useState } from "react";
import { useWorkspaces } from "../client/workspace-queries.ts";
import { TaskSteps } from "../conversation/steps/activity-steps.tsx";
import { btwCommand } from "./commands/btw-command.ts";
import { goalCommand } from "./commands/goal-command.ts";
import { announceLoops, loopCommand } from "./commands/loop-command.ts";
import { OutputFiles } from "./files/output-files.tsx";
import { useOutputFiles } from "./files/use-output-files.ts";
import { FolderChip } from "./folder/folder-chip.tsx";
import { ConversationLayout } from "./frame/conversation-layout.tsx";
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

/** A longer task: what the agent does, how far it is and what it makes. */
export default function WorkSessionPage() {
  const { sessionId = "" } = useParams({ strict: false }) as { sessionId?: string };
  const page = useSessionPage(sessionId);
  const { live, session, busy } = page;
  const { data: workspaces } = useWorkspaces();
  const folder = workspaces?.find(({ id }) => id === session?.workspaceId);
  useFolderRefresh(folder?.id, live, session?.status === "running");
  const files = useOutputFiles(live, folder?.root ?? null, busy);
  const beside = useBeside(sessionId, folder);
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

interface TaskComposerProps {
  sessionId: string;
  page: SessionPage;
  beside: Beside;
  folder: WorkspaceSummary | undefined;
}

function TaskComposer({ sessionId, page, beside, folder }: TaskComposerProps) {
  const { live, session, coop, isGuest, outbox } = page;
  const navigate = useNavigate();
  const [isModelOpen, setIsModelOpen] = useState(false);
  const model = useSessionModel(session, coop);
  const { connectors, imageModel } = useSessionChoices(isGuest ? null : session);
  const workspace = session?.workspaceId ?? undefined;

  return (
    <SessionComposer
      sessionId={sessionId}
      page={page}
      mode="work"
      connectors={connectors}
      imageModel={imageModel}
      model={model}
      modelOpen={isModelOpen}
      onModelOpenChange={setIsModelOpen}
      suggestion={live.suggestion}
      workspaceId={folder?.available ? folder.id : undefined}
      commands={[
        loopCommand(sessionId, () => announceLoops(live.tasks, "task")),
        goalCommand(sessionId, session?.goal, (text) => void outbox.send(text)),
        {
          name: "clear",
          description: "Start a new session",
          run: () => navigate({ to: "/work", search: { workspace } }),
        },
        { name: "model", description: "Choose the model", run: () => setIsModelOpen(true) },
        btwCommand(page, beside.ask),
      ]}
    />
  );
}
