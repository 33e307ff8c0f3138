import type { ContextUsage, RunEvent, RunPhase, SessionSnapshot } from "@velmora/protocol/domain";
import type { ImageProgress } from "@velmora/protocol/images";
import type { LimitWarning } from "@velmora/protocol/limits";
import type { Part } from "@velmora/protocol/messages";
import { cutToEnd } from "../../cut-text.ts";
import type { LiveReply } from "../context/model-history.ts";
import type { SessionMemory } from "./session-memory.ts";

/** How much of a running call's output is kept for those who open the session. */
export const OUTPUT_TAIL_CHARS = 30_000;

interface SessionState {
  /** The number of the last event. */
  seq: number;
  /** Counts the events that change what is stored. */
  version: number;
  reply: LiveReply | null;
  context: ContextUsage | null;
  compacting: boolean;
  queued: number | null;
  phase: RunPhase | null;
  retryAttempt: number | undefined;
  suggestion: string | null;
  limitWarning: LimitWarning | null;
  readonly toolOutput: Map<string, string>;
  readonly toolProgress: Map<string, ImageProgress>;
}

type SnapshotState = Pick<
  SessionSnapshot,
  | "seq"
  | "context"
  | "compacting"
  | "queued"
  | "phase"
  | "retryAttempt"
  | "suggestion"
  | "limitWarning"
  | "toolOutput"
  | "toolProgress"
>;

/** What these tell is in memory alone, so a snapshot that reads the store needn't start over. */
const NOT_STORED: ReadonlySet<RunEvent["type"]> = new Set([
  "delta",
  "tool_output",
  "tool_progress",
  "context",
  "compacting",
  "queued",
  "phase",
  "outbox",
]);

/**
 * Numbers each session's events and keeps what a client that joins later has to know of them. Every
 * streamed piece passes through here, so nothing waits and nothing touches the database.
 */
export class SessionEvents implements SessionMemory {
  readonly #send: (sessionId: string, seq: number, event: RunEvent) => void;
  readonly #sessions = new Map<string, SessionState>();

  constructor(send: (sessionId: string, seq: number, event: RunEvent) => void) {
    this.#send = send;
  }

  readonly emit = (sessionId: string, event: RunEvent): void => {
    const state = this.#open(sessionId);
    state.seq++;
    if (!NOT_STORED.has(event.type)) state.version++;
    follow(state, event);
    this.#send(sessionId, state.seq, event);
  };

  seq(sessionId: string): number {
    return this.#sessions.get(sessionId)?.seq ?? 0;
  }

  version(sessionId: string): number {
    return this.#sessions.get(sessionId)?.version ?? 0;
  }

  /** The share of the context window in use, 0 when nobody has measured it. */
  contextFill(sessionId: string): number {
    const context = this.#sessions.get(sessionId)?.context;
    return context ? context.used / context.limit : 0;
  }

  /** A summary took the place of the messages that were measured. */
  forgetContext(sessionId: string): void {
    this.#open(sessionId).context = null;
  }

  /** The reply that streams, with the turn's own list of its parts. */
  reply(sessionId: string): LiveReply | null {
    return this.#sessions.get(sessionId)?.reply ?? null;
  }

  /** Null parts end the view of a reply. */
  showReply(sessionId: string, messageId: string, parts: readonly Part[] | null): void {
    this.#open(sessionId).reply = parts && { messageId, parts };
  }

  snapshot(sessionId: string): SnapshotState {
    const state = this.#sessions.get(sessionId) ?? emptyState();
    const { seq, context, compacting, queued, phase, retryAttempt } = state;
    const outputs = [...state.toolOutput].map(([id, text]) => [
      id,
      cutToEnd(text, OUTPUT_TAIL_CHARS),
    ]);
    return {
      seq,
      context,
      compacting,
      queued,
      phase,
      ...(retryAttempt !== undefined && { retryAttempt }),
      suggestion: state.suggestion,
      limitWarning: state.limitWarning,
      toolOutput: Object.fromEntries(outputs),
      toolProgress: Object.fromEntries(state.toolProgress),
    };
  }

  turnStarting(sessionId: string): void {
    const { suggestion, limitWarning } = this.#open(sessionId);
    if (suggestion !== null) this.emit(sessionId, { type: "suggestion", text: null });
    if (limitWarning) this.emit(sessionId, { type: "limit_warning", warning: null });
  }

  runEnded(sessionId: string): void {
    const state = this.#open(sessionId);
    state.reply = null;
    forgetTools(state);
  }

  letGo(sessionId: string): void {
    this.runEnded(sessionId);
    // The run would have ended these itself, but nobody listens to it any more.
    const { queued, phase } = this.#open(sessionId);
    if (queued !== null) this.emit(sessionId, { type: "queued", ahead: null });
    if (phase) this.emit(sessionId, { type: "phase", phase: null });
    this.emit(sessionId, { type: "compacting", active: false });
  }

  discard(sessionId: string): void {
    this.#sessions.delete(sessionId);
  }

  #open(sessionId: string): SessionState {
    const known = this.#sessions.get(sessionId);
    if (known) return known;
    const state = emptyState();
    this.#sessions.set(sessionId, state);
    return state;
  }
}

const emptyState = (): SessionState => ({
  seq: 0,
  version: 0,
  reply: null,
  context: null,
  compacting: false,
  queued: null,
  phase: null,
  retryAttempt: undefined,
  suggestion: null,
  limitWarning: null,
  toolOutput: new Map(),
  toolProgress: new Map(),
});

function follow(state: SessionState, event: RunEvent): void {
  switch (event.type) {
    case "context":
      state.context = event.context;
      break;
    case "compacting":
      state.compacting = event.active;
      break;
    case "queued":
      state.queued = event.ahead;
      break;
    case "phase":
      state.phase = event.phase;
      state.retryAttempt = event.phase === "retrying" ? event.retryAttempt : undefined;
      break;
    case "suggestion":
      state.suggestion = event.text;
      break;
    case "limit_warning":
      state.limitWarning = event.warning;
      break;
    case "tool_output":
      addOutput(state.toolOutput, event.callId, event.text);
      break;
    case "tool_progress":
      state.toolProgress.set(event.callId, event.progress);
      break;
    case "message":
      if (event.message.role === "tool") forgetTools(state);
      break;
  }
}

/** Cuts only now and then, since a cut copies all that is kept. */
function addOutput(outputs: Map<string, string>, callId: string, text: string): void {
  const all = (outputs.get(callId) ?? "") + text;
  outputs.set(callId, all.length > 2 * OUTPUT_TAIL_CHARS ? cutToEnd(all, OUTPUT_TAIL_CHARS) : all);
}

function forgetTools({ toolOutput, toolProgress }: SessionState): void {
  toolOutput.clear();
  toolProgress.clear();
}
