/*
 * Decides to whom things in a session belong: a waiting question, a message, or the current turn.
 * Where no approver or author is given, the first two take the host, and outside a shared session
 * everything is this person's own.
 */
import type { OutboxMessage } from "@velmora/protocol/domain";
import type { PendingInteraction } from "@velmora/protocol/interactions";
import type { Message } from "@velmora/protocol/messages";
import type { CoopView } from "./coop-view.ts";

/** Whether this person answers the question on which the run waits. */
export function isMyApproval(pending: PendingInteraction, view: CoopView): boolean {
  if (!view.shared) return true;
  const approver = pending.approver ?? view.hostId;
  if (!approver || approver === view.me) return true;
  const me = view.people.find(({ id }) => id === view.me);
  // Trust reaches only to questions meant for the host: a trusted editor may answer those, but not
  // one meant for another guest.
  return approver === view.hostId && Boolean(me?.trusted) && me?.role !== "viewer";
}

export function isOwnMessage(message: Message | OutboxMessage, view: CoopView): boolean {
  return !view.shared || (message.author ?? view.hostId) === view.me;
}

/** The participant whose turn the newest messages belong to. */
export function lastAuthor<Fallback extends string | null>(
  messages: readonly Message[],
  fallback: Fallback,
): string | Fallback {
  // Assistant messages without an author are passed over, as are user messages that only carry
  // context; the search then goes on to older ones.
  const message = messages.findLast(
    ({ role, kind, author, parts }) =>
      (role === "assistant" && author !== undefined) ||
      (role === "user" && kind === "normal" && !isContextOnly(parts)),
  );
  return message?.author ?? fallback;
}

/**
 * The length check matters because `every` is true for an empty list.
 */
export const isContextOnly = (parts: Message["parts"]) =>
  parts.length > 0 && parts.every(({ type }) => type === "context");
