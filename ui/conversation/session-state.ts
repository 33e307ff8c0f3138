import type { Participant } from "@velmora/protocol/coop";
import type {
  BackgroundTask,
  ContextUsage,
  OutboxMessage,
  RunPhase,
  SessionSnapshot,
  SessionSummary,
  Todo,
} from "@velmora/protocol/domain";
import type { ImageProgress } from "@velmora/protocol/images";
import type { PendingInteraction } from "@velmora/protocol/interactions";
import type { LimitWarning } from "@velmora/protocol/limits";
import type { Message } from "@velmora/protocol/messages";
import type { ArtifactSummary } from "@velmora/protocol/workspaces";
import type { MessageReaction } from "./reactions.ts";

type ById<Value> = Readonly<Record<string, Value>>;

/**
 * The window's picture of one open conversation. It never changes in place: each event gives a new
 * state in which everything that the event doesn't concern keeps its identity, so that views which
 * select a part of it aren't drawn again.
 */
export interface SessionState {
  /** How far the conversation is loaded; whether its agent runs is `session.status`. */
  readonly status: "loading" | "ready" | "error";
  readonly error: string | null;
  readonly session: SessionSummary | null;
  /** The active branch, root first. */
  readonly messages: readonly Message[];
  /** For messages with alternatives: the ids of all of them, their own included, oldest first. */
  readonly siblings: ById<readonly string[]>;
  readonly streamingMessageId: string | null;
  /** What has streamed in of the inputs of calls that are still being written, by `toolInputKey`. */
  readonly toolInputs: ById<string>;
  readonly context: ContextUsage | null;
  readonly compacting: boolean;
  /** How many requests are ahead on the model's server. */
  readonly queued: number | null;
  readonly phase: RunPhase | null;
  readonly retryAttempt?: number | undefined;
  readonly outbox: readonly OutboxMessage[];
  readonly artifacts: ById<ArtifactSummary>;
  readonly pending: PendingInteraction | null;
  readonly todos: readonly Todo[];
  readonly tasks: readonly BackgroundTask[];
  /** The end of what running calls put out, by call id. */
  readonly toolOutput: ById<string>;
  readonly toolProgress: ById<ImageProgress>;
  readonly suggestion: string | null;
  readonly limitWarning: LimitWarning | null;
  readonly runStartedAt: number | null;
  readonly reactions?: ById<readonly MessageReaction[]> | undefined;
  /** The last numbered event that is part of this state. */
  readonly seq: number;
  readonly participants?: readonly Participant[] | undefined;
  /** When each participant last typed; entries older than `typingTtlMs` have lapsed. */
  readonly typing?: ById<number> | undefined;
  readonly hostAway?: boolean | undefined;
  readonly coopNotice?: string | null | undefined;
}

export const typingTtlMs = 5000;

export const toolInputKey = (messageId: string, index: number) => `${messageId}:${index}`;

export const initialSessionState: SessionState = {
  status: "loading",
  error: null,
  session: null,
  messages: [],
  siblings: {},
  streamingMessageId: null,
  toolInputs: {},
  context: null,
  compacting: false,
  queued: null,
  phase: null,
  outbox: [],
  artifacts: {},
  pending: null,
  todos: [],
  tasks: [],
  toolOutput: {},
  toolProgress: {},
  suggestion: null,
  limitWarning: null,
  runStartedAt: null,
  seq: 0,
};

export function sessionStateFromSnapshot(
  snapshot: SessionSnapshot,
  artifacts: readonly ArtifactSummary[],
): SessionState {
  const { reactions, retryAttempt, ...rest } = snapshot;
  return {
    ...rest,
    status: "ready",
    error: null,
    toolInputs: {},
    artifacts: Object.fromEntries(artifacts.map((artifact) => [artifact.id, artifact])),
    toolProgress: snapshot.toolProgress ?? {},
    suggestion: snapshot.suggestion ?? null,
    limitWarning: snapshot.limitWarning ?? null,
    runStartedAt: snapshot.runStartedAt ?? null,
    // Set even when there is none: merged into an older state, it must not leave that one's attempt.
    retryAttempt,
    ...(reactions && { reactions }),
  };
}
