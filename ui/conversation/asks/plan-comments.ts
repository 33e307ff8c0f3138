/*
 * Keeps the comments on plans in memory, by session, outside React, so that different parts of the
 * page can share them. Changes replace the arrays and don't alter them, which is how
 * usePlanComments notices a change.
 */
import { useSyncExternalStore } from "react";
import { createStore } from "zustand/vanilla";
import { personLeft } from "../../client/window-signals.ts";

export interface PlanComment {
  readonly id: string;
  /** The passage of the plan. */
  readonly quote: string;
  readonly text: string;
}

/**
 * One shared array, because useSyncExternalStore compares snapshots by identity; a new empty array
 * on each read would make it render without end.
 */
const none: readonly PlanComment[] = [];
const store = createStore<Readonly<Record<string, readonly PlanComment[]>>>(() => ({}));
/**
 * Counts across all sessions and isn't set back by clearing, so an id isn't used twice while the
 * page lives.
 */
let lastId = 0;

/** What the person noted on a session's plan; it goes along when they ask for another one. */
export const planComments = {
  get: (sessionId: string) => store.getState()[sessionId] ?? none,
  add(sessionId: string, quote: string, text: string): void {
    const comment = { id: `c${++lastId}`, quote, text };
    // Merges into the state, so the comments of other sessions stay.
    store.setState({ [sessionId]: [...planComments.get(sessionId), comment] });
  },
  remove(sessionId: string, id: string): void {
    const rest = planComments.get(sessionId).filter((comment) => comment.id !== id);
    store.setState({ [sessionId]: rest });
  },
  clear(sessionId: string): void {
    const { [sessionId]: cleared, ...rest } = store.getState();
    // Replaces the whole state, since merging couldn't remove a key.
    if (cleared) store.setState(rest, true);
  },
};
// Drops the comments of all sessions, so the next person doesn't find them.
personLeft.on(() => store.setState({}, true));

export const usePlanComments = (sessionId: string) =>
  useSyncExternalStore(store.subscribe, () => planComments.get(sessionId));

/** What is sent with a refused plan; empty when there is nothing to say. */
export function planRevisionMessage(
  typed: string,
  comments: readonly PlanComment[],
  limit = 2000,
): string {
  const lines = comments.map(({ quote, text }) => {
    const passage = truncateWithEllipsis(quote.replace(/\s+/g, " "), 140);
    return `- On “${passage}”: ${text.trim()}`;
  });
  const notes = lines.length ? ["Comments on the plan:", ...lines].join("\n") : "";
  // The typed text comes first, so shortening cuts the comments before it. With 1500 characters
  // typed, 498 of the 2000 remain for them after the blank line.
  return truncateWithEllipsis([typed.trim(), notes].filter(Boolean).join("\n\n"), limit);
}

/**
 * The ellipsis counts towards the length: at 140, up to 139 characters are kept.
 */
const truncateWithEllipsis = (text: string, length: number) =>
  text.length > length ? `${text.slice(0, length - 1).trimEnd()}…` : text;
