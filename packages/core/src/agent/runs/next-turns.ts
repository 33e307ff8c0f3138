import type { OutboxMessage, RunEvent } from "@velmora/protocol/domain";
import { formatInterval } from "@velmora/protocol/loops";
import type { ContextPart } from "@velmora/protocol/messages";
import { escapeTags } from "@velmora/protocol/tags";
import { messageOf } from "../../message-of.ts";
import { renderNote, type TemplateOverrides } from "../../prompts/template.ts";
import { newMessage } from "../../sessions/new-message.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import { requireSession } from "../chat/require-session.ts";
import type { Outbox } from "../messages/outbox.ts";
import { isCommand, nextTurn } from "../messages/outbox-rules.ts";
import type { CoopTurns } from "../people/coop-turns.ts";
import type { HooksPort } from "../ports.ts";
import type { LoopTick } from "./loops.ts";
import type { Notices } from "./notices.ts";
import type { Runs } from "./runs.ts";
import type { SessionStatuses } from "./session-status.ts";
import type { UsageGate } from "./usage-gate.ts";

/** When a waiting message gets to the model, of which a note tells it. */
export type Delivery = "step" | "interrupt" | "turn-end";

const DELIVERY_NOTES: Readonly<Record<Delivery, string | null>> = {
  step: "notes/message-while-working",
  interrupt: "notes/message-interrupt",
  "turn-end": null,
};

export interface NextTurnsDeps {
  readonly repo: Pick<SessionRepo, "appendMessage" | "getRow">;
  readonly runs: Pick<Runs, "isRunning" | "mayGoOn" | "refusal" | "settle" | "start">;
  readonly outbox: Outbox;
  readonly notices: Notices;
  readonly coopTurns: Pick<CoopTurns, "hostParticipantId">;
  readonly hooks: HooksPort;
  readonly loops: {
    idle(sessionId: string): boolean;
    stop(sessionId: string, target: null): number;
  };
  readonly usage: Pick<UsageGate, "limitError">;
  readonly statuses: Pick<SessionStatuses, "failTurn">;
  readonly asking: (sessionId: string) => boolean;
  readonly applyMove: (sessionId: string, workspaceId: string) => Promise<void>;
  readonly promptOverrides: () => TemplateOverrides;
  readonly emit: (sessionId: string, event: RunEvent) => void;
  readonly warn: (message: string, error: unknown) => void;
}

/** Starts the turns that a session is owed when it becomes free, one at a time. */
export class NextTurns {
  readonly #deps: NextTurnsDeps;
  /** Sessions in which a loop's message is about to open a turn. */
  readonly #loopSends = new Set<string>();

  constructor(deps: NextTurnsDeps) {
    this.#deps = deps;
  }

  /**
   * The session became free. Where nothing has to be looked up, its next turn has the session before
   * this returns, so that nobody comes in between. After a Stop nothing starts by itself.
   */
  readonly afterRun = (sessionId: string, stopped: boolean): void => {
    const { runs, outbox, notices, loops } = this.#deps;
    // Somebody may have come first while a folder was moved to. The end of their turn asks again.
    if (!runs.mayGoOn(sessionId) || runs.isRunning(sessionId)) return;
    const workspaceId = outbox.takeMove(sessionId);
    if (workspaceId !== undefined) {
      this.#inBackground(this.#move(sessionId, workspaceId, stopped));
      return;
    }
    const interrupting = outbox.takeInterrupting(sessionId);
    if (interrupting.length > 0) {
      this.#inBackground(this.deliver(sessionId, interrupting, "interrupt"));
      return;
    }
    if (stopped) {
      notices.holdBack(sessionId);
      return;
    }
    const waiting = outbox.items(sessionId);
    if (waiting.length > 0) {
      // Co-op may have begun after the turn did.
      const isShared = waiting.some(({ author }) => author !== undefined);
      this.#inBackground(
        isShared ? this.#deliverNextWriter(sessionId) : this.#deliverAll(sessionId),
      );
      return;
    }
    if (!loops.idle(sessionId)) this.wake(sessionId);
  };

  /** Starts a turn for what the session's model has to hear, within limits. */
  wake(sessionId: string): void {
    const { runs, notices, asking } = this.#deps;
    if (!runs.mayGoOn(sessionId) || runs.isRunning(sessionId) || asking(sessionId)) return;
    if (!notices.wantsTurn(sessionId)) return;
    notices.countWake(sessionId);
    this.#inBackground(runs.start(sessionId, { submitted: false, wake: true }));
  }

  /**
   * Opens a turn with waiting messages. Those that can't be stored wait again, before all others, and
   * so do those behind one that has to open a turn by itself.
   */
  async deliver(
    sessionId: string,
    items: readonly OutboxMessage[],
    how: Exclude<Delivery, "step">,
  ): Promise<void> {
    const { runs, notices, outbox } = this.#deps;
    const left = [...items];
    const isRefused = runs.refusal(sessionId) !== null;
    const before = async (signal: AbortSignal) => {
      for (let next = left[0]; next; next = left[0]) {
        await this.insertWaiting(sessionId, next, how);
        left.shift();
        if (isCommand(next)) break;
        if (left.length > 0 && (await this.#checksMessages(sessionId))) break;
        if (signal.aborted) break;
      }
      outbox.putBack(sessionId, left.splice(0));
      notices.personWrote(sessionId);
    };
    try {
      await runs.start(sessionId, { submitted: true, before });
    } catch (error) {
      // The end of this very run would deliver them again, and fail again, without an end.
      if (!isRefused) await runs.settle(sessionId);
      outbox.putBack(sessionId, left);
      throw error;
    }
  }

  /** Stores a message that waited as the person's. */
  async insertWaiting(sessionId: string, item: OutboxMessage, how: Delivery): Promise<void> {
    const { repo, promptOverrides, emit } = this.#deps;
    const { author, answerWith } = item;
    const noteName = DELIVERY_NOTES[how];
    const note: ContextPart[] = noteName
      ? [{ type: "context", text: renderNote(noteName, {}, promptOverrides()) }]
      : [];
    const message = await repo.appendMessage(
      newMessage(sessionId, {
        role: "user",
        parts: [...item.parts, ...note],
        ...(author !== undefined && { author }),
        ...(answerWith !== undefined && { answerWith }),
      }),
    );
    emit(sessionId, { type: "message", message });
  }

  /** A loop is due. Reaching a usage limit ends the session's loops. */
  readonly sendFromLoop = (sessionId: string, tick: LoopTick): void => {
    if (!this.#deps.runs.mayGoOn(sessionId)) return;
    this.#loopSends.add(sessionId);
    const sent = this.#sendLoopTick(sessionId, tick);
    this.#inBackground(sent.finally(() => this.#loopSends.delete(sessionId)));
  };

  /** Whether the next loop has to wait although nothing runs yet. */
  isLoopSending(sessionId: string): boolean {
    return this.#loopSends.has(sessionId);
  }

  async #sendLoopTick(sessionId: string, tick: LoopTick): Promise<void> {
    const { repo, runs, usage, loops, statuses } = this.#deps;
    const session = await repo.getRow(sessionId);
    if (!session) return;
    const limit = await usage.limitError(session.userId).catch(() => null);
    if (limit) {
      loops.stop(sessionId, null);
      const message = `${limit.message} The loop was stopped; start it again once the limit resets.`;
      await statuses.failTurn(sessionId, { ...limit, message });
      return;
    }
    if (!runs.mayGoOn(sessionId)) return;
    await runs.start(sessionId, {
      submitted: true,
      before: async () => {
        const parts = [{ type: "text" as const, text: tick.prompt }, this.#loopNote(tick)];
        const message = await repo.appendMessage(newMessage(sessionId, { role: "user", parts }));
        this.#deps.emit(sessionId, { type: "message", message });
      },
    });
  }

  #loopNote({ loopId, run, intervalMs }: LoopTick): ContextPart {
    const vars = { interval: formatInterval(intervalMs), run: String(run) };
    const text = renderNote("notes/loop-tick", vars, this.#deps.promptOverrides());
    return { type: "context", text, notice: { kind: "loop", loopId, run } };
  }

  /** Whether people's commands check the message with which a turn begins, which is one alone. */
  async #checksMessages(sessionId: string): Promise<boolean> {
    const { repo, hooks } = this.#deps;
    const session = await requireSession(repo, sessionId);
    // A folder that can't be opened ends the turn, and says why.
    return hooks.forSession(session).then(
      ({ onPrompt }) => onPrompt,
      () => true,
    );
  }

  async #move(sessionId: string, workspaceId: string, stopped: boolean): Promise<void> {
    const { applyMove, notices } = this.#deps;
    try {
      await applyMove(sessionId, workspaceId);
    } catch (error) {
      const reason = escapeTags(messageOf(error));
      const note = `The person asked to move this session to another folder, but it couldn’t be done: ${reason} It stays where it was.`;
      await notices.tell(sessionId, { type: "context", text: note }).catch(() => {});
    }
    this.afterRun(sessionId, stopped);
  }

  #deliverAll(sessionId: string): Promise<void> {
    const { outbox } = this.#deps;
    return this.deliver(sessionId, outbox.take(sessionId, outbox.items(sessionId)), "turn-end");
  }

  /** In a shared session, each turn belongs to one person. */
  async #deliverNextWriter(sessionId: string): Promise<void> {
    const { outbox, coopTurns } = this.#deps;
    const host = await coopTurns.hostParticipantId(sessionId);
    const taken = outbox.take(sessionId, nextTurn(outbox.items(sessionId), host));
    if (taken.length > 0) await this.deliver(sessionId, taken, "turn-end");
  }

  /** Being refused is no failure: whatever has the session now ends, and asks here again. */
  #inBackground(turn: Promise<void>): void {
    turn.catch((error) => this.#deps.warn("a turn didn't start by itself", error));
  }
}
