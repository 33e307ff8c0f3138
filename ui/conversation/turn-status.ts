/*
 * Derives from the session state what the status of a running turn says: a verb, token counts,
 * speed and context use. A turn that ends in a command message gets a fixed status; otherwise the
 * current turn is cut out of the messages, and its items, replies and streaming message supply the
 * fields. Nothing is stored here, so a fresh state gives a fresh status.
 */
import type { Message } from "@velmora/protocol/messages";
import { PHASE_TEXTS } from "./phase-texts.ts";
import type { SessionState } from "./session-state.ts";
import {
  charsPerTokenEstimate,
  liveContextUsage,
  messageChars,
  messageTokens,
} from "./token-estimate.ts";
import { toolVerb } from "./tool-verbs.ts";
import { turnItems } from "./turn-items.ts";
import { turnStartedAt } from "./turn-started-at.ts";

export const QUEUE_TOOLTIP =
  "This model’s server answers one request at a time. Yours starts as soon as the ones ahead of it are done.";

export interface TurnStatus {
  readonly verb: string;
  readonly phase: SessionState["phase"];
  readonly retryAttempt: number | undefined;
  readonly since: number | undefined;
  /** What the turn has written so far, as far as this window saw it. */
  readonly tokens: number;
  /**
   * False while the conversation is being compacted.
   */
  readonly counts: boolean;
  /**
   * Zero still means waiting, with nobody ahead; null means not in a queue.
   */
  readonly queued: number | null;
  /** The newest item is a group of steps, which says itself what runs. */
  readonly activity: boolean;
  /** The newest item is a picture, clip or sound that is being made. */
  readonly image: boolean;
  /** How many tokens a second the conversation's model wrote last. */
  readonly rate: number | null;
  /**
   * True from the first character of the streaming reply until its usage is known.
   */
  readonly generating: boolean;
  readonly contextUsed: number | null;
  readonly contextLimit: number | null;
}

/** What the running turn is doing; null when none runs. */
export function turnStatus(state: SessionState): TurnStatus | null {
  if (state.session?.status !== "running") return null;
  const context = liveContextUsage(state);
  const figures = { contextUsed: context?.used ?? null, contextLimit: context?.limit ?? null };
  const last = state.messages.at(-1);
  // Time runs from the command message itself here, and the context figures are still passed on.
  if (last && isCommand(last)) {
    return {
      verb: "Compacting conversation",
      phase: null,
      retryAttempt: undefined,
      since: last.createdAt,
      tokens: 0,
      counts: false,
      queued: null,
      activity: false,
      image: false,
      rate: null,
      generating: false,
      ...figures,
    };
  }

  const turn = currentTurn(state.messages);
  const lastItem = turnItems(turn).at(-1);
  // Measured over the whole conversation, then applied to the replies of this turn that have no
  // usage yet.
  const charsPerToken = charsPerTokenEstimate(state);
  const replies = turn.filter(({ role }) => role === "assistant");
  const streaming = turn.find(({ id }) => id === state.streamingMessageId);
  // The phase is held back while these last, as the verb then tells of the queue or the compaction
  // instead.
  const waits = state.queued !== null || state.compacting;
  return {
    verb: turnVerb(state, turn),
    phase: waits ? null : state.phase,
    retryAttempt: state.phase === "retrying" ? state.retryAttempt : undefined,
    since: turnStartedAt(state),
    tokens: replies.reduce((sum, reply) => sum + messageTokens(state, reply, charsPerToken), 0),
    counts: !state.compacting,
    queued: state.queued,
    activity: lastItem?.kind === "activity",
    image:
      (lastItem?.kind === "image" || lastItem?.kind === "video" || lastItem?.kind === "audio") &&
      !hasResult(turn, lastItem.ref.part.id),
    rate: lastOutputRate(state.messages),
    generating: Boolean(streaming && !streaming.usage && messageChars(state, streaming) > 0),
    ...figures,
  };
}

/**
 * The order of the checks is the order of importance: queue, compaction, phase, then the newest
 * part.
 */
export function turnVerb(state: SessionState, turn: readonly Message[]): string {
  if (state.queued !== null) return queueText(state.queued);
  if (state.compacting) return "Compacting conversation";
  if (state.phase) return PHASE_TEXTS[state.phase][0].text;
  // When the newest message is a tool's result there is no part to go by, and the verb is
  // "Thinking".
  const last = turn.at(-1);
  const part = last?.role === "assistant" ? last.parts.at(-1) : undefined;
  if (part?.type === "tool_call") return toolVerb(part.name);
  return part?.type === "text" && last?.id === state.streamingMessageId ? "Writing" : "Thinking";
}

export function queueText(ahead: number): string {
  if (ahead === 0) return "Waiting for the model";
  const requests = ahead === 1 ? "request" : "requests";
  return `Waiting in line for the model · ${ahead} ${requests} ahead`;
}

function currentTurn(messages: readonly Message[]): readonly Message[] {
  // Without such a message the index is -1, and the slice from 0 keeps the whole list.
  const asked = messages.findLastIndex(({ role, kind }) => role === "user" && kind === "normal");
  return messages.slice(asked + 1);
}

const isCommand = ({ parts }: Message) =>
  parts.some((part) => part.type === "context" && part.notice?.kind === "command");

/**
 * A result may sit in another message than its call, so the search covers the turn and matches by
 * id.
 */
const hasResult = (turn: readonly Message[], callId: string) =>
  turn.some(({ parts }) =>
    parts.some((part) => part.type === "tool_result" && part.callId === callId),
  );

function lastOutputRate(messages: readonly Message[]): number | null {
  // Replies without a measured speed count as 0 and are passed over in favour of an older one.
  const measured = messages.findLast((message) => outputRate(message) > 0);
  return measured ? outputRate(measured) : null;
}

function outputRate({ role, usage }: Message): number {
  if (role !== "assistant" || !usage) return 0;
  const { tokensPerSecond, output, durationMs } = usage;
  // Without a reported speed, 60 tokens in 2000 ms give 30 a second. A missing or zero duration
  // gives 0, which avoids a division by zero.
  return tokensPerSecond || (durationMs ? (output / durationMs) * 1000 : 0);
}
