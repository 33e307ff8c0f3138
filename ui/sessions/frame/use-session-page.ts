/*
 * Gathers what a session page needs around one live session state and returns it as one object.
 * The composer ref is shared: the outbox, the composer control and quote reach the message box
 * through it, so the page has to hand that ref to the box it renders.
 */
import { isCoopMirror } from "@velmora/protocol/coop";
import { useRef } from "react";
import { draftKeys } from "../../client/draft-store.ts";
import { useAttachments } from "../../client/use-attachments.ts";
import { useCoopView } from "../../conversation/coop/use-coop-view.ts";
import { useComposerControl } from "../../conversation/media/composer-control.ts";
import type { ComposerHandle } from "../../conversation/outbox/composer-handle.ts";
import { outboxActions } from "../../conversation/outbox/outbox-actions.ts";
import { useSessionState } from "../../conversation/session-stores.ts";
import { useStickToBottom } from "../../conversation/use-stick-to-bottom.ts";
import { useMarkSeen } from "./use-mark-seen.ts";

/** What the pages of all kinds of sessions have in common: the open conversation and its message box. */
export function useSessionPage(sessionId: string) {
  const live = useSessionState(sessionId);
  const coop = useCoopView(live);
  const scroll = useStickToBottom(live);
  const composer = useRef<ComposerHandle>(null);
  const { session } = live;

  // While the session is still null the ordinary key is used, so the key turns to null once a
  // session loads that proves to be temporary.
  const draftKey = session?.temporary ? null : draftKeys.session(sessionId);
  const attachments = useAttachments(draftKey, isCoopMirror(sessionId) ? sessionId : null);
  useMarkSeen(sessionId, session?.status);

  // The outbox gets one flag for both states, so a waiting session counts there like a running
  // one.
  const busy = session?.status === "running" || session?.status === "waiting";
  const outbox = outboxActions({
    sessionId,
    busy,
    outbox: live.outbox,
    attachments,
    composer,
    follow: scroll.followSmooth,
    coop,
  });
  const composerControl = useComposerControl(attachments, composer);
  // Before the box is mounted the ref is null; the quote is then added without moving the focus.
  const quote = (text: string) => {
    attachments.addQuote(text);
    composer.current?.focus();
  };
  return {
    live,
    session,
    coop,
    isGuest: coop.shared && !coop.isHost,
    busy,
    scroll,
    composer,
    composerControl,
    draftKey,
    attachments,
    outbox,
    quote,
  };
}

export type SessionPage = ReturnType<typeof useSessionPage>;
