/*
 * Joins a session's page state to the general message box and stacks the usage, limit and coop
 * notices above it. The page supplies the draft, attachments, outbox and live state; the outbox
 * sends and stops. Guests and the others share one box but differ in its commands, context note
 * and model menu. A pending interaction is docked into the box, keyed by its id so that a new
 * request starts with fresh state.
 */
import type { ModelInfo } from "@velmora/protocol/models";
import type { Mode } from "@velmora/protocol/settings";
import { rpcClient } from "../../client/rpc-client.ts";
import { useProviderType } from "../../client/settings-queries.ts";
import { useIsActiveCell } from "../../client/split-cell.ts";
import type { ComposerCommand } from "../../composer/composer-command.ts";
import { ContextMeter } from "../../composer/context/context-meter.tsx";
import { MessageComposer, type MessageComposerProps } from "../../composer/message-composer.tsx";
import { ModelEffortControls } from "../../composer/models/model-effort-controls.tsx";
import { PendingInteractionView } from "../../conversation/asks/pending-interaction-view.tsx";
import { useAnswerWithGroups } from "../../conversation/coop/answer-with-groups.ts";
import { AnswerWithMenu } from "../../conversation/coop/answer-with-menu.tsx";
import {
  coopReadOnlyNotice,
  guestContextNote,
  guestSlashCommands,
} from "../../conversation/coop/guest-composer.ts";
import { classNames } from "../../kit/class-names.ts";
import { CoopNoticeBand } from "./coop-notice-band.tsx";
import { LimitWarningBanner } from "./limit-warning-banner.tsx";
import { PlanUsageNotice } from "./plan-usage-notice.tsx";
import { updateSession } from "./update-session.ts";
import type { SessionPage } from "./use-session-page.ts";

/**
 * The settings that each page chooses for itself. They reach the message box unchanged, though the
 * component also looks at above to set its spacing.
 */
type OwnProps = Pick<
  MessageComposerProps,
  | "compact"
  | "connectors"
  | "research"
  | "imageModel"
  | "placeholder"
  | "suggestion"
  | "workspaceId"
  | "onKeyDown"
  | "above"
  | "footerStart"
  | "footerCenter"
>;

export interface SessionComposerProps extends OwnProps {
  sessionId: string;
  page: SessionPage;
  mode: Mode;
  model: ModelInfo | undefined;
  /**
   * The open state belongs to the caller and drives whichever menu is rendered, the guest's or the
   * model controls, so the caller can open either in the same way.
   */
  modelOpen: boolean;
  onModelOpenChange: (open: boolean) => void;
  /** Guests keep the few that are for everybody. */
  commands: readonly ComposerCommand[];
  /** Shows a plan that waits for approval beside the conversation. */
  onOpenPlan?: (() => void) | undefined;
}

/** The message box of an open conversation, for whoever takes part in it. */
export function SessionComposer(props: SessionComposerProps) {
  const { sessionId, page, mode, modelOpen, onModelOpenChange, ...rest } = props;
  // After both steps own holds just the picked message box props. A new prop of this component
  // must be taken out here too, or the spread below would hand it on to the message box.
  const { model, commands, onOpenPlan, ...own } = rest;
  const { live, session, coop, isGuest, outbox } = page;
  // Focus makes a cell the active one, which only the person may change.
  const isActiveCell = useIsActiveCell();
  // The groups matter to the guest's menu; the box gets one flat list, in group order.
  const answerModels = useAnswerWithGroups(coop).flatMap(({ models }) => models);
  // The context meter and the plan notice both spread this, so they speak of the same provider.
  // Without a model the provider id is undefined.
  const source = { provider: useProviderType(model?.providerId), providerId: model?.providerId };
  // Built once because its place depends on the mode: after the model controls in code mode,
  // before them elsewhere. Guests see it with their own note but can't compact the conversation.
  const meter = (
    <ContextMeter
      sessionId={sessionId}
      busy={page.busy}
      {...source}
      simple={mode !== "code"}
      note={guestContextNote(coop, model, live.context?.used)}
      canCompact={!isGuest}
    />
  );
  // The notice wrapper disappears while its children render nothing. Its bottom padding is added
  // only when there is a line above the box and the session is shared or has a goal, the cases in
  // which that line has something to show. In the footer, a model change goes through
  // updateSession, which reports a failure itself, while an effort change hands its promise back
  // to the controls.
  return (
    <div>
      {/* The line above the box takes no room of its own. */}
      <div
        className={classNames(
          "empty:hidden",
          own.above && (coop.shared || session?.goal) && "pb-5",
        )}
      >
        <PlanUsageNotice {...source} busy={page.busy} />
        <LimitWarningBanner warning={live.limitWarning} />
        <CoopNoticeBand live={live} />
      </div>
      <MessageComposer
        {...own}
        ref={page.composer}
        variant="reply"
        autoFocus={isActiveCell}
        draftKey={page.draftKey}
        temporary={Boolean(session?.temporary)}
        attachments={page.attachments}
        model={model}
        anyModel={isGuest}
        readOnly={coopReadOnlyNotice(coop)}
        answerModels={answerModels}
        onTyping={coop.typing}
        dock={
          live.pending && (
            <PendingInteractionView
              key={live.pending.id}
              docked
              sessionId={sessionId}
              pending={live.pending}
              onOpenPlan={onOpenPlan}
            />
          )
        }
        streaming={page.busy}
        commands={guestSlashCommands(coop, commands)}
        onSubmit={outbox.send}
        onStop={outbox.stop}
        footerEnd={
          <>
            {mode !== "code" && meter}
            {isGuest ? (
              <AnswerWithMenu coop={coop} open={modelOpen} onOpenChange={onModelOpenChange} />
            ) : (
              <ModelEffortControls
                sessionId={sessionId}
                mode={mode}
                model={model}
                effort={session?.effort ?? null}
                thinking={session?.thinking}
                onModelChange={(ref) => updateSession(sessionId, { model: ref })}
                onEffortChange={(effort) =>
                  rpcClient.call("sessions.update", { id: sessionId, effort })
                }
                modelOpen={modelOpen}
                onModelOpenChange={onModelOpenChange}
              />
            )}
            {mode === "code" && meter}
          </>
        }
      />
    </div>
  );
}
