import type { OutboxMessage } from "@velmora/protocol/domain";
import type { Part } from "@velmora/protocol/messages";
import { Refusal } from "@velmora/protocol/refusal";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import { requireSession } from "../chat/require-session.ts";
import type { CoopTurns } from "../people/coop-turns.ts";
import type { HooksPort } from "../ports.ts";
import type { NextTurns } from "../runs/next-turns.ts";
import type { Notices } from "../runs/notices.ts";
import type { Runs } from "../runs/runs.ts";
import { type Caller, isGuest, type Messages } from "./messages.ts";
import type { Outbox } from "./outbox.ts";
import { beforeCommand, mayHandle, takenByTurn } from "./outbox-rules.ts";

/** How many messages one guest of a shared session may have waiting. */
const MAX_WAITING_PER_GUEST = 20;

export interface QueueOptions {
  readonly joinTurn?: boolean;
  readonly answerWith?: string;
}

export interface WaitingMessagesDeps {
  readonly repo: Pick<SessionRepo, "getRow">;
  readonly hooks: HooksPort;
  readonly runs: Pick<Runs, "isRunning" | "isStopping">;
  readonly outbox: Outbox;
  readonly messages: Pick<Messages, "send" | "toOutbox">;
  readonly nextTurns: Pick<NextTurns, "afterRun" | "deliver" | "insertWaiting">;
  readonly notices: Pick<Notices, "personWrote">;
  readonly coopTurns: Pick<CoopTurns, "actorOf" | "guestJoins" | "hostParticipantId" | "takesPart">;
  /** Ends the session's run, whose next turn is wanted now. */
  readonly cutOff: (sessionId: string) => Promise<void>;
}

/** What people write while the agent works. It is seen at the next step, or opens the next turn. */
export class WaitingMessages {
  readonly #deps: WaitingMessagesDeps;

  constructor(deps: WaitingMessagesDeps) {
    this.#deps = deps;
  }

  /** Answers the id of the waiting item, or of the message when nothing had to be waited for. */
  async queue(
    sessionId: string,
    parts: readonly Part[],
    by?: Caller,
    options: QueueOptions = {},
  ): Promise<{ id: string; queued: boolean }> {
    const { runs, messages, outbox, nextTurns, coopTurns } = this.#deps;
    if (!runs.isRunning(sessionId)) {
      const { answerWith } = options;
      const asked = answerWith === undefined ? {} : { answerWith };
      const id = await messages.send(sessionId, parts, undefined, by, asked);
      return { id, queued: false };
    }
    const item = await messages.toOutbox(sessionId, parts, by, options);
    // They may have left while the message was made ready.
    if (isGuest(by) && !coopTurns.takesPart(sessionId, by.id)) {
      throw appError("not_found", "You’re no longer in this session.");
    }
    const own = outbox.items(sessionId).filter(({ author }) => author === by?.id);
    if (isGuest(by) && own.length >= MAX_WAITING_PER_GUEST) {
      throw new Refusal(
        "invalid_request",
        `You have ${MAX_WAITING_PER_GUEST} messages waiting already: send the rest when one has gone.`,
      );
    }
    // A Stop ends what waited before it, not what the person writes after it.
    if (runs.isStopping(sessionId)) outbox.interrupt(sessionId, item);
    else outbox.add(sessionId, item);
    // The run may have ended while the message was made ready.
    if (!runs.isRunning(sessionId)) nextTurns.afterRun(sessionId, false);
    return { id: item.id, queued: true };
  }

  /** Takes a message back; answers its parts, or nothing when the agent has it already. */
  async unqueue(sessionId: string, itemId: string, by?: Caller): Promise<Part[]> {
    const refusal = "Only its author can take a waiting message back.";
    const item = await this.#handled(sessionId, itemId, by, refusal);
    const [taken] = item ? this.#deps.outbox.take(sessionId, [item]) : [];
    return taken?.parts ?? [];
  }

  /** Gives a message the next turn, for which the current one is cut off. */
  async sendNow(sessionId: string, itemId: string, by?: Caller): Promise<void> {
    const { runs, outbox, nextTurns, cutOff } = this.#deps;
    const refusal = "Only its author can send a waiting message now.";
    const item = await this.#handled(sessionId, itemId, by, refusal);
    if (!item) return;
    if (runs.isRunning(sessionId) && isGuest(by) && this.#isTurnOfOther(sessionId, by.id)) {
      outbox.joinTurn(sessionId, itemId);
      return;
    }
    const taken = outbox.take(sessionId, [item]);
    if (!runs.isRunning(sessionId)) {
      await nextTurns.deliver(sessionId, taken, "turn-end");
      return;
    }
    for (const message of taken) outbox.interrupt(sessionId, message);
    await cutOff(sessionId);
  }

  /** Before a step of a turn: what waits for it joins the conversation. */
  readonly takeOutbox = async (sessionId: string): Promise<void> => {
    const { repo, hooks, runs, outbox, nextTurns, notices, coopTurns } = this.#deps;
    if (outbox.items(sessionId).length === 0) return;
    // A command that checks people's messages runs when a turn begins.
    const { onPrompt } = await hooks.forSession(await requireSession(repo, sessionId));
    if (onPrompt) return;
    const host = await coopTurns.hostParticipantId(sessionId);
    if (!runs.isRunning(sessionId)) return;
    const taken = outbox.take(sessionId, this.#chosen(sessionId, host));
    if (taken.length === 0) return;
    this.#noteGuests(sessionId, taken, host);
    try {
      for (let next = taken[0]; next; next = taken[0]) {
        await nextTurns.insertWaiting(sessionId, next, "step");
        taken.shift();
      }
    } finally {
      outbox.putBack(sessionId, taken);
    }
    notices.personWrote(sessionId);
  };

  /** The item, if it still waits once it is known that the caller may decide about it. */
  async #handled(
    sessionId: string,
    itemId: string,
    by: Caller,
    refusal: string,
  ): Promise<OutboxMessage | undefined> {
    const { outbox, coopTurns } = this.#deps;
    const item = outbox.find(sessionId, itemId);
    if (!item || !by) return item;
    const host = await coopTurns.hostParticipantId(sessionId);
    if (!mayHandle(item, by, host)) throw new Refusal("forbidden", refusal);
    return outbox.find(sessionId, itemId);
  }

  #isTurnOfOther(sessionId: string, participantId: string): boolean {
    return this.#deps.coopTurns.actorOf(sessionId)?.participant?.id !== participantId;
  }

  #chosen(sessionId: string, host: string | null): OutboxMessage[] {
    const items = this.#deps.outbox.items(sessionId);
    const actor = this.#deps.coopTurns.actorOf(sessionId);
    // Co-op may have begun after the turn did.
    const isShared = actor?.shared || items.some(({ author }) => author !== undefined);
    return isShared
      ? takenByTurn(items, actor?.participant?.id ?? host, host)
      : beforeCommand(items);
  }

  /** A turn that somebody else than its actor and the host has a word in may do no more than a guest. */
  #noteGuests(sessionId: string, taken: readonly OutboxMessage[], host: string | null): void {
    const { coopTurns } = this.#deps;
    const known = [undefined, host, coopTurns.actorOf(sessionId)?.participant?.id];
    if (taken.some(({ author }) => !known.includes(author))) coopTurns.guestJoins(sessionId);
  }
}
