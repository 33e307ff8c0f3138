import type { RunEvent } from "@velmora/protocol/domain";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import type { ContextPart } from "@velmora/protocol/messages";
import { newMessage } from "../../sessions/new-message.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionMemory } from "../chat/session-memory.ts";

/** How many turns in a row a session starts by itself, without a word of the person. */
export const MAX_WAKES = 5;

/** Something that the session's model hears of before its next request. */
export interface PendingNotice {
  readonly part: ContextPart;
  /** An idle session starts a turn for it. */
  readonly wake: boolean;
  /** For a message of another session: how many turns in a row such messages have started. */
  readonly depth?: number;
}

export interface NoticesDeps {
  readonly repo: Pick<SessionRepo, "appendMessage">;
  readonly emit: (sessionId: string, event: RunEvent) => void;
  readonly isRunning: (sessionId: string) => boolean;
  readonly isWakeTurn: (sessionId: string) => boolean;
}

/** Tells models what nobody typed, and counts the turns that sessions start because of it. */
export class Notices implements SessionMemory {
  readonly #deps: NoticesDeps;
  readonly #deliveries = new KeyedQueue<string>();
  /** Oldest first. */
  readonly #waiting = new Map<string, PendingNotice[]>();
  /** Turns that the session started by itself since the person last wrote. */
  readonly #wakes = new Map<string, number>();
  /** Turns in a row that messages of other sessions started, up to the current one. */
  readonly #chains = new Map<string, number>();

  constructor(deps: NoticesDeps) {
    this.#deps = deps;
  }

  /** Adds a hidden note at the end of the conversation, as the run that has the session. */
  readonly addContextMessage = async (
    sessionId: string,
    note: string | ContextPart,
  ): Promise<void> => {
    const part = typeof note === "string" ? { type: "context" as const, text: note } : note;
    const message = await this.#deps.repo.appendMessage(
      newMessage(sessionId, { role: "user", parts: [part], kind: "context" }),
    );
    this.#deps.emit(sessionId, { type: "message", message });
  };

  /** The same from outside a run: a running turn takes the note in at its next step. */
  readonly tell = async (sessionId: string, part: ContextPart): Promise<void> => {
    // Between a call and its result there is no place for it.
    if (this.#deps.isRunning(sessionId)) this.add(sessionId, { part, wake: false });
    else await this.addContextMessage(sessionId, part);
  };

  add(sessionId: string, notice: PendingNotice): void {
    this.#waiting.set(sessionId, [...(this.#waiting.get(sessionId) ?? []), notice]);
  }

  /** Stores what waits, one note each. What can't be stored stays for the next time. */
  readonly deliverNotices = (sessionId: string): Promise<void> =>
    this.#deliveries.run(sessionId, async () => {
      for (let next = this.#first(sessionId); next; next = this.#first(sessionId)) {
        await this.addContextMessage(sessionId, next.part);
        if (next.depth !== undefined && this.#deps.isWakeTurn(sessionId)) {
          this.#chains.set(sessionId, Math.max(this.chain(sessionId), next.depth));
        }
        const rest = this.#waiting.get(sessionId)?.slice(1) ?? [];
        if (rest.length > 0) this.#waiting.set(sessionId, rest);
        else this.#waiting.delete(sessionId);
      }
    });

  /** Whether something waits for which the session may start a turn by itself. */
  wantsTurn(sessionId: string): boolean {
    const waiting = this.#waiting.get(sessionId) ?? [];
    return !this.isTired(sessionId) && waiting.some(({ wake }) => wake);
  }

  countWake(sessionId: string): void {
    this.#wakes.set(sessionId, (this.#wakes.get(sessionId) ?? 0) + 1);
  }

  /** The person is here again, so the session may once more start turns by itself. */
  personWrote(sessionId: string): void {
    this.#wakes.delete(sessionId);
  }

  chain(sessionId: string): number {
    return this.#chains.get(sessionId) ?? 0;
  }

  /** A sub-agent's turn counts as part of the turn that started it. */
  continueChain(sessionId: string, chain: number): void {
    this.#chains.set(sessionId, chain);
  }

  /** Whether the session has started so many turns by itself that the person has to come first. */
  isTired(sessionId: string): boolean {
    return (this.#wakes.get(sessionId) ?? 0) >= MAX_WAKES;
  }

  /** What other agents sent to the session, and its model hasn't been told yet. */
  unreadMessages(sessionId: string): string[] {
    return (this.#waiting.get(sessionId) ?? []).flatMap(({ part: { notice } }) =>
      notice?.kind === "message" ? notice.text : [],
    );
  }

  sessionsWaiting(): string[] {
    return [...this.#waiting.keys()];
  }

  /** What waits now is told in the next turn, and starts none. */
  holdBack(sessionId: string): void {
    const waiting = this.#waiting.get(sessionId);
    if (waiting) {
      this.#waiting.set(
        sessionId,
        waiting.map((notice) => ({ ...notice, wake: false })),
      );
    }
  }

  turnStarting(sessionId: string): void {
    this.holdBack(sessionId);
    this.#chains.delete(sessionId);
  }

  discard(sessionId: string): void {
    this.#waiting.delete(sessionId);
    this.#wakes.delete(sessionId);
    this.#chains.delete(sessionId);
  }

  #first(sessionId: string): PendingNotice | undefined {
    return this.#waiting.get(sessionId)?.[0];
  }
}
