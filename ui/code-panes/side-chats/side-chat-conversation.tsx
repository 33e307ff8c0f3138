/*
 * Draws one side chat from its live session state, with the transcript above and the composer
 * below. The outbox actions tie the two together: they get the composer's handle, the attachments
 * and the scroll follower, and in turn supply what the composer sends and stops with and what the
 * transcript does with queued messages. A pending interaction is docked to the composer. A session
 * that failed to load shows its error instead of all this.
 */
import { type ComponentType, useRef } from "react";
import { useModels } from "../../client/model-queries.ts";
import { useAttachments } from "../../client/use-attachments.ts";
import { MessageComposer } from "../../composer/message-composer.tsx";
import { PendingInteractionView } from "../../conversation/asks/pending-interaction-view.tsx";
import { CoopContext } from "../../conversation/coop/coop-context.ts";
import { SOLO_COOP_CONTEXT } from "../../conversation/coop/coop-view.ts";
import type { ComposerHandle } from "../../conversation/outbox/composer-handle.ts";
import { outboxActions } from "../../conversation/outbox/outbox-actions.ts";
import { useSessionState } from "../../conversation/session-stores.ts";
import { StatusLine } from "../../conversation/status-line.tsx";
import type { ActivityProps } from "../../conversation/turn/assistant-turn.tsx";
import { TranscriptColumn } from "../../conversation/turn/transcript-column.tsx";
import { useStickToBottom } from "../../conversation/use-stick-to-bottom.ts";

export interface SideChatConversationProps {
  sessionId: string;
  activity: ComponentType<ActivityProps> | undefined;
  autoFocus: boolean;
}

export function SideChatConversation(props: SideChatConversationProps) {
  const { sessionId, activity, autoFocus } = props;
  const live = useSessionState(sessionId);
  const scroll = useStickToBottom(live);
  const composer = useRef<ComposerHandle>(null);
  const attachments = useAttachments(null);
  const { data: models = [] } = useModels();

  // This return has to stay below the hooks, because React needs the same hooks in the same order
  // on every render.
  if (live.status === "error") {
    return (
      <p role="alert" className="m-auto p-6 text-center text-secondary">
        {live.error}
      </p>
    );
  }
  const { session, pending, messages } = live;
  // A session waiting for an answer counts as busy too, so the composer stays in its streaming
  // state while an interaction is pending.
  const busy = session?.status === "running" || session?.status === "waiting";
  // The same `busy` value goes to the outbox and to the composer, so both agree on whether a
  // response is under way.
  const outbox = outboxActions({
    ...{ sessionId, busy, attachments, composer },
    outbox: live.outbox,
    follow: scroll.followSmooth,
  });
  // Only a loaded session can be empty: while it loads, the transcript column shows its loading
  // label. A message still in the outbox also counts as content, so the hint gives way before the
  // first message has reached the transcript.
  const isEmpty = live.status === "ready" && messages.length === 0 && live.outbox.length === 0;
  return (
    // Guests of a shared session don't see what its host asks beside it.
    <CoopContext value={SOLO_COOP_CONTEXT}>
      <div className="vm-dense flex min-h-0 flex-1 flex-col">
        {isEmpty ? (
          <p className="m-auto max-w-80 p-6 text-center text-balance text-muted">
            Ask anything about this session. It reads, and changes nothing.
          </p>
        ) : (
          <TranscriptColumn
            sessionId={sessionId}
            live={live}
            scroll={scroll}
            loadingLabel="Loading side chat"
            activity={activity}
            status={<StatusLine sessionId={sessionId} />}
            outbox={outbox.actions}
          />
        )}
      </div>
      <div className="mx-auto w-full max-w-[calc(var(--vm-transcript-max)+24px)] p-3">
        <MessageComposer
          ref={composer}
          variant="reply"
          compact
          autoFocus={autoFocus}
          placeholder="Ask a follow-up"
          model={models.find(({ ref }) => ref === session?.model) ?? models[0]}
          streaming={busy}
          attachments={attachments}
          dock={
            pending && (
              <PendingInteractionView
                key={pending.id}
                docked
                sessionId={sessionId}
                pending={pending}
              />
            )
          }
          onSubmit={outbox.send}
          onStop={outbox.stop}
        />
      </div>
    </CoopContext>
  );
}
