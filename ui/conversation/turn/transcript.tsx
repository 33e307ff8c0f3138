import { type ComponentType, type ReactNode, useMemo, useRef, useState } from "react";
import { useModels } from "../../client/model-queries.ts";
import { sessionNoun } from "../../client/session-names.ts";
import { Button } from "../../kit/button.tsx";
import { classNames } from "../../kit/class-names.ts";
import { answerWithName } from "../coop/answer-with-groups.ts";
import { useCoop } from "../coop/coop-context.ts";
import { lastAuthor } from "../coop/whose.ts";
import { groupTranscript } from "../group-transcript.ts";
import { ImageRefProvider } from "../markdown/image-refs-provider.tsx";
import type { OutboxActions } from "../outbox/outbox-actions.ts";
import { QueuedMessages } from "../outbox/queued-messages.tsx";
import type { SessionState } from "../session-state.ts";
import { SessionIdContext } from "../steps/step-contexts.ts";
import { StepGroups } from "../steps/step-groups.tsx";
import type { TranscriptGroup } from "../transcript-types.ts";
import { turnStartedAt } from "../turn-started-at.ts";
import { queueText } from "../turn-status.ts";
import { type ActivityProps, AssistantTurn } from "./assistant-turn.tsx";
import { transcriptSpacingClass } from "./block-spacing.ts";
import { CompactionNotice } from "./compaction-notice.tsx";
import { continueReply } from "./reply-actions.ts";
import {
  askingMessageId,
  coopCapabilities,
  mayEditAskingMessage,
  reactionTargetId,
  replyForName,
  userAuthorProps,
} from "./transcript-rules.ts";
import { useDrawnTurns } from "./use-drawn-turns.ts";
import { useSupersededDots } from "./use-superseded-dots.ts";
import { UserMessage } from "./user-message.tsx";
import { DotsLine, WaitingLine } from "./waiting-line.tsx";
import { turnKey, WaitingTurn } from "./waiting-turn.tsx";

/** The same object for all turns that nothing happens to, so that they aren't drawn again. */
const EMPTY_STEP_MAP = {};

export interface TranscriptProps {
  sessionId: string;
  live: SessionState;
  activity?: ComponentType<ActivityProps>;
  /** Stands where the transcript says what it waits for. */
  status?: ReactNode;
  /**
   * Without these actions the queued messages aren't drawn, even if live.outbox holds some.
   */
  outbox?: OutboxActions;
  footer?: ReactNode;
  rewind?: {
    /**
     * Only user messages whose id is in this set can offer a rewind, and only to somebody whose
     * capabilities allow it.
     */
    readonly messageIds: ReadonlySet<string>;
    readonly onRewind: (messageId: string) => void;
  };
}

/** An open conversation: its turns, what the agent does now, and what waits to be sent. */
export function Transcript({ sessionId, live, outbox, footer, ...props }: TranscriptProps) {
  const coop = useCoop();
  const column = useRef<HTMLDivElement>(null);
  useSupersededDots(column);
  // Regrouping depends on the identity of the array, so a change to the messages has to arrive as
  // a new array; one made in place would not show.
  const groups = useMemo(() => groupTranscript(live.messages), [live.messages]);
  // Until a session is there it counts as idle, so nothing below treats it as busy or interrupted.
  const sessionStatus = live.session?.status ?? "idle";
  const isBusy = sessionStatus === "running" || sessionStatus === "waiting";
  // Names whose turn holds up the queue, which matters only in a shared session with a turn under
  // way; otherwise it is null.
  const turnFor = coop.shared && isBusy ? lastAuthor(live.messages, coop.hostId) : null;

  // Turns is keyed by the session id, so changing sessions mounts it anew and drops an open edit
  // instead of carrying it over. WaitingPosition steps in only where the page gave no status of
  // its own.
  return (
    <SessionIdContext value={sessionId}>
      <ImageRefProvider messages={live.messages}>
        <div
          ref={column}
          data-transcript-turns=""
          className={classNames(
            "mx-auto w-full max-w-[calc(var(--vm-transcript-max)+48px)] px-6 pt-9 pb-10 narrow:px-4",
            transcriptSpacingClass,
          )}
        >
          <Turns key={sessionId} sessionId={sessionId} live={live} groups={groups} {...props} />
          {props.status ?? <WaitingPosition live={live} last={groups.at(-1)} />}
          {outbox && <QueuedMessages items={live.outbox} actions={outbox} turnFor={turnFor} />}
          {footer}
          {sessionStatus === "interrupted" && groups.length > 0 && (
            <div className="flex flex-wrap items-center gap-3 text-muted">
              Velmora restarted and cut off this reply.
              <Button size="sm" onClick={() => continueReply(sessionId)}>
                Continue
              </Button>
            </div>
          )}
        </div>
      </ImageRefProvider>
    </SessionIdContext>
  );
}

interface TurnsProps extends Pick<TranscriptProps, "sessionId" | "live" | "activity" | "rewind"> {
  groups: readonly TranscriptGroup[];
  /**
   * Not drawn by Turns; its presence only tells the last turn that the page already says what it
   * waits for.
   */
  status?: ReactNode;
}

function Turns({ sessionId, live, groups, activity = StepGroups, rewind, status }: TurnsProps) {
  const coop = useCoop();
  const { data: models = [] } = useModels();
  // One id for the whole list, so opening an editor closes the one before. An assistant turn gets
  // the same setter, together with the id of the message it answers, and can open that message's
  // editor.
  const [editingId, setEditingId] = useState<string | null>(null);
  const can = coopCapabilities(coop);
  const sessionStatus = live.session?.status ?? "idle";
  const isBusy = sessionStatus === "running" || sessionStatus === "waiting";
  // Without the right to branch the list is withheld, and BranchSwitcher draws nothing for an
  // undefined list.
  const siblingsOf = (id: string | undefined) =>
    can.branch && id !== undefined ? live.siblings[id] : undefined;
  const reactionsOf = (id: string) => (coop.shared ? live.reactions?.[id] : undefined);

  const { watch, isDrawn } = useDrawnTurns(groups.length);
  return groups.map((group, index) => {
    const key = turnKey(group);
    if (!isDrawn(index, key)) return <WaitingTurn key={key} ref={watch} group={group} />;
    if (group.kind === "compaction") {
      const { message } = group;
      const noun = live.session ? sessionNoun(live.session) : "chat";
      return <CompactionNotice key={message.id} message={message} noun={noun} />;
    }
    if (group.kind === "user") {
      const { message } = group;
      const { answerWith } = message;
      // Both the person's right and the message's own id have to allow it; otherwise onRewind is
      // passed as undefined.
      const canRewind = can.rewind && rewind?.messageIds.has(message.id);
      // Editing and retrying come from the props spread at the end. Outside a shared session these
      // are just two true flags, with no author's name or avatar.
      return (
        <UserMessage
          key={message.id}
          sessionId={sessionId}
          message={message}
          siblings={siblingsOf(message.id)}
          disabled={isBusy}
          editing={editingId === message.id}
          onEditing={setEditingId}
          onRewind={canRewind ? rewind?.onRewind : undefined}
          reactions={reactionsOf(message.id)}
          askedFor={
            coop.shared && answerWith
              ? answerWithName(answerWith, models, coop.state?.hostModels)
              : undefined
          }
          {...userAuthorProps(coop, message, can)}
        />
      );
    }
    const { messages } = group;
    // The group just before is taken as what this turn answers. It is undefined for the first
    // group, which the rule functions accept.
    const previous = groups[index - 1];
    // Streaming, tool and phase data belong to the turn in progress, so only the last group
    // receives them. Earlier ones get null or the one shared empty object, whose identity stays
    // the same from render to render.
    const isLast = index === groups.length - 1;
    // The turn shows its own placeholder only if nothing else explains the wait: a page status, a
    // place in the queue or a running compaction each turn it off.
    const waitsElsewhere = status !== undefined || live.queued !== null || live.compacting;
    return (
      <AssistantTurn
        key={messages[0]?.id}
        sessionId={sessionId}
        messages={messages}
        status={sessionStatus}
        streamingMessageId={isLast ? live.streamingMessageId : null}
        artifacts={live.artifacts}
        activity={activity}
        toolInputs={isLast ? live.toolInputs : EMPTY_STEP_MAP}
        toolOutput={isLast ? live.toolOutput : EMPTY_STEP_MAP}
        toolProgress={isLast ? live.toolProgress : EMPTY_STEP_MAP}
        phase={isLast ? live.phase : null}
        turnSince={isLast && isBusy ? turnStartedAt(live) : undefined}
        last={isLast}
        siblings={siblingsOf(messages[0]?.id)}
        retryable={can.retry}
        retryWith={can.retryWith}
        secondOpinion={coop.shared && can.retry}
        reactions={reactionsOf(reactionTargetId(messages))}
        forName={replyForName(coop, messages, previous)}
        asked={mayEditAskingMessage(coop, can, previous) ? askingMessageId(previous) : undefined}
        onEditing={setEditingId}
        placeholder={!waitsElsewhere}
      />
    );
  });
}

/** Why nothing is being written, where the page has no status line of its own. */
function WaitingPosition({
  live,
  last,
}: {
  live: SessionState;
  last: TranscriptGroup | undefined;
}) {
  // Tested against null, not for truth, so that a zero or empty value would still count as queued.
  // The queue also comes before compaction when both apply.
  if (live.queued !== null) return <DotsLine>{queueText(live.queued)}</DotsLine>;
  if (live.compacting) return <DotsLine>Compacting conversation…</DotsLine>;
  // Once an assistant group ends the transcript, that turn shows its own progress, and a line here
  // would say it twice.
  if (live.session?.status !== "running" || last?.kind === "assistant") return null;
  return <WaitingLine label="Waiting for the reply" phase={live.phase} />;
}
