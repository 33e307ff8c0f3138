import { useState } from "react";
import { formatTokens } from "../../client/format-tokens.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useIsActiveCell } from "../../client/split-cell.ts";
import { MessageComposer } from "../../composer/message-composer.tsx";
import { ModelEffortControls } from "../../composer/models/model-effort-controls.tsx";
import { PermissionModeMenu } from "../../composer/permissions/permission-mode-menu.tsx";
import { nextPermissionMode } from "../../composer/permissions/permission-modes.ts";
import { usePermissionMode } from "../../composer/permissions/use-permission-mode.ts";
import { PendingInteractionView } from "../../conversation/asks/pending-interaction-view.tsx";
import { useAnswerWithGroups } from "../../conversation/coop/answer-with-groups.ts";
import { AnswerWithMenu } from "../../conversation/coop/answer-with-menu.tsx";
import { coopReadOnlyNotice, guestSlashCommands } from "../../conversation/coop/guest-composer.ts";
import { TypingLine } from "../../conversation/coop/typing-line.tsx";
import { GoalBar } from "../commands/goal-bar.tsx";
import { updateSession } from "../frame/update-session.ts";
import { useSessionChoices } from "../frame/use-session-choices.ts";
import { useSessionModel } from "../frame/use-session-model.ts";
import type { SessionPage } from "../frame/use-session-page.ts";
import { useCodeCommands } from "./code-commands.ts";

interface Props {
  sessionId: string;
  page: SessionPage;
  /** The folder, while it can be used. */
  workspaceId: string | undefined;
  openPlan: () => void;
  openTasks: () => void;
}

export function CodeComposer({ sessionId, page, workspaceId, openPlan, openTasks }: Props) {
  const { live, session, coop, isGuest, outbox, attachments } = page;
  const [isModelOpen, setIsModelOpen] = useState(false);
  const [mode, chooseMode] = usePermissionMode(session);
  const model = useSessionModel(session, coop);
  const { connectors, imageModel } = useSessionChoices(isGuest ? null : session);
  const answerModels = useAnswerWithGroups(coop).flatMap(({ models }) => models);
  // Focus makes a cell the active one, which only the person may change.
  const isActiveCell = useIsActiveCell();
  const openModels = () => setIsModelOpen(true);
  const commands = useCodeCommands(sessionId, page, { openModels, openTasks });

  return (
    <MessageComposer
      ref={page.composer}
      variant="reply"
      compact
      autoFocus={isActiveCell}
      draftKey={page.draftKey}
      attachments={attachments}
      connectors={connectors}
      imageModel={imageModel}
      model={model}
      anyModel={isGuest}
      readOnly={coopReadOnlyNotice(coop)}
      answerModels={answerModels}
      onTyping={coop.typing}
      placeholder="Type / for commands"
      suggestion={live.suggestion}
      workspaceId={workspaceId}
      above={
        coop.shared ? (
          <TypingLine live={live} coop={coop} />
        ) : (
          session?.goal && <GoalBar sessionId={sessionId} goal={session.goal} />
        )
      }
      dock={
        live.pending && (
          <PendingInteractionView
            key={live.pending.id}
            docked
            sessionId={sessionId}
            pending={live.pending}
            onOpenPlan={openPlan}
          />
        )
      }
      streaming={page.busy}
      commands={guestSlashCommands(coop, commands)}
      onSubmit={outbox.send}
      onStop={outbox.stop}
      onKeyDown={(event) => {
        const isEmpty = event.currentTarget.value === "";
        if (isGuest || !isEmpty || event.key !== "Tab" || !event.shiftKey) return;
        event.preventDefault();
        void chooseMode(nextPermissionMode(mode));
      }}
      footerStart={!isGuest && <PermissionModeMenu value={mode} onChange={chooseMode} />}
      footerCenter={!isGuest && smallContextWarning(live.context?.limit ?? model?.contextLength)}
      footerEnd={
        isGuest ? (
          <AnswerWithMenu coop={coop} open={isModelOpen} onOpenChange={setIsModelOpen} />
        ) : (
          <ModelEffortControls
            sessionId={sessionId}
            mode="code"
            model={model}
            effort={session?.effort ?? null}
            thinking={session?.thinking}
            onModelChange={(ref) => updateSession(sessionId, { model: ref })}
            onEffortChange={(effort) =>
              rpcClient.call("sessions.update", { id: sessionId, effort })
            }
            modelOpen={isModelOpen}
            onModelOpenChange={setIsModelOpen}
          />
        )
      }
    />
  );
}

/** Long tasks need room. */
export function smallContextWarning(tokens: number | undefined): string | undefined {
  if (tokens === undefined || tokens >= 16_000) return undefined;
  return `This model's ${formatTokens(tokens)} window is small for Code: long tasks compact often. Raise it in Settings › Admin › Models.`;
}
