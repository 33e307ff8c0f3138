import type { OutboxMessage, RunEvent } from "@velmora/protocol/domain";
import type { SessionMemory } from "../chat/session-memory.ts";

/**
 * What waits for a session's run: messages that people sent meanwhile, those that cut the run off,
 * and a move to another folder. Items are taken from the list as it stands, by identity, so that
 * nobody who waited on something brings back an item that has gone, or loses one that came.
 */
export class Outbox implements SessionMemory {
  readonly #emit: (sessionId: string, event: RunEvent) => void;
  /** Oldest first. */
  readonly #waiting = new Map<string, OutboxMessage[]>();
  /** Messages sent at once, for which the run was cut off. They open the next turn. */
  readonly #interrupting = new Map<string, OutboxMessage[]>();
  /** The folder to which the session moves when its run has ended. */
  readonly #moves = new Map<string, string>();

  constructor(emit: (sessionId: string, event: RunEvent) => void) {
    this.#emit = emit;
  }

  items(sessionId: string): readonly OutboxMessage[] {
    return this.#waiting.get(sessionId) ?? [];
  }

  /** The sessions in which messages wait. */
  sessions(): string[] {
    return [...this.#waiting.keys()];
  }

  find(sessionId: string, id: string): OutboxMessage | undefined {
    return this.items(sessionId).find((item) => item.id === id);
  }

  add(sessionId: string, item: OutboxMessage): void {
    this.#set(sessionId, [...this.items(sessionId), item]);
  }

  /** Lets another participant's message join the turn that is running. */
  joinTurn(sessionId: string, id: string): void {
    const joined = (item: OutboxMessage) => (item.id === id ? { ...item, joinTurn: true } : item);
    this.#set(sessionId, this.items(sessionId).map(joined));
  }

  /** Takes out those of the items that still wait, in their order. */
  take(sessionId: string, chosen: readonly OutboxMessage[]): OutboxMessage[] {
    const ids = new Set(chosen.map(({ id }) => id));
    const taken = this.items(sessionId).filter(({ id }) => ids.has(id));
    if (taken.length > 0) {
      this.#set(
        sessionId,
        this.items(sessionId).filter(({ id }) => !ids.has(id)),
      );
    }
    return taken;
  }

  /** Puts items that nobody could take after all in front of those that came since. */
  putBack(sessionId: string, items: readonly OutboxMessage[]): void {
    if (items.length > 0) this.#set(sessionId, [...items, ...this.items(sessionId)]);
  }

  interrupt(sessionId: string, item: OutboxMessage): void {
    const before = this.#interrupting.get(sessionId) ?? [];
    this.#interrupting.set(sessionId, [...before, item]);
  }

  /** The messages that open the next turn. In a shared session each writer gets their own. */
  takeInterrupting(sessionId: string): OutboxMessage[] {
    const items = this.#interrupting.get(sessionId) ?? [];
    const taken = items.filter(({ author }) => author === items[0]?.author);
    const rest = items.filter((item) => !taken.includes(item));
    if (rest.length > 0) this.#interrupting.set(sessionId, rest);
    else this.#interrupting.delete(sessionId);
    return taken;
  }

  dropInterrupting(sessionId: string): void {
    this.#interrupting.delete(sessionId);
  }

  moveLater(sessionId: string, workspaceId: string): void {
    this.#moves.set(sessionId, workspaceId);
  }

  /** The folder that waits for the session, which is then no longer waiting. */
  takeMove(sessionId: string): string | undefined {
    const workspaceId = this.#moves.get(sessionId);
    this.#moves.delete(sessionId);
    return workspaceId;
  }

  discard(sessionId: string): void {
    this.#waiting.delete(sessionId);
    this.#interrupting.delete(sessionId);
    this.#moves.delete(sessionId);
  }

  #set(sessionId: string, items: readonly OutboxMessage[]): void {
    if (items.length > 0) this.#waiting.set(sessionId, [...items]);
    else if (!this.#waiting.delete(sessionId)) return;
    this.#emit(sessionId, { type: "outbox", items: [...items] });
  }
}
