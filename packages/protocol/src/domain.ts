import { z } from "zod";
import { Participant, ParticipantRole } from "./coop.ts";
import { ImageProgress } from "./images.ts";
import { PendingInteraction } from "./interactions.ts";
import { LimitWarning } from "./limits.ts";
import { Message, MessageError, Part, Usage } from "./messages.ts";
import { Effort } from "./models.ts";
import { Mode, PermissionMode } from "./settings.ts";
import { ArtifactSummary } from "./workspaces.ts";

export const SessionStatus = z.enum([
  "idle",
  "running",
  /** The run waits for the person. */
  "waiting",
  /** The backend stopped while a run was going. */
  "interrupted",
  "error",
]);
export type SessionStatus = z.infer<typeof SessionStatus>;

/** A temporary chat is never listed; into a `fresh` one nothing personal goes either. */
export const TemporaryMode = z.enum(["private", "fresh"]);
export type TemporaryMode = z.infer<typeof TemporaryMode>;

/** What a shared session's entry in a list tells its viewer. */
const SessionCoop = z.object({
  role: ParticipantRole,
  hostName: z.string(),
  participants: z.int(),
  /** The session is hosted on someone else's computer. */
  mirror: z.boolean().optional(),
  ended: z.boolean().optional(),
  /** The way to the host is gone, and only a new invite opens another. */
  needsInvite: z.boolean().optional(),
  /** For the host: who waits to be let in. */
  knocking: z
    .array(z.object({ id: z.string(), name: z.string() }))
    .max(8)
    .optional(),
  /** The open question is for this viewer; older backends leave it out. */
  waitingOnYou: z.boolean().optional(),
  hostedOn: z.enum(["computer", "server"]).optional(),
});

/** One session as lists show it. */
export const SessionSummary = z.object({
  id: z.string(),
  mode: Mode,
  workspaceId: z.string().nullable(),
  /** Null: the default of the settings. */
  permissionMode: PermissionMode.nullable(),
  /** Empty until it has one. */
  title: z.string(),
  projectId: z.string().nullable(),
  /** Null: the mode's default model. */
  model: z.string().nullable(),
  /** Null: what is recommended for the model. */
  effort: Effort.nullable(),
  thinking: z.boolean().optional(),
  /** Whether the person's other devices may open the session on a server. */
  remoteControl: z.boolean().optional(),
  connectorsOff: z.array(z.string()),
  /** As long as it is set, the agent goes on after each turn until a review finds it met. */
  goal: z.string().optional(),
  research: z.boolean(),
  imageModel: z.string().optional(),
  /** Only the session list tells whether the session made artifacts or files. */
  produced: z.boolean().optional(),
  /** A turn ended while the person had another view open. */
  finishedUnseen: z.boolean().optional(),
  groupId: z.string().nullish(),
  archivedAt: z.number().nullish(),
  temporary: TemporaryMode.nullish(),
  coop: SessionCoop.optional(),
  status: SessionStatus,
  pinnedAt: z.number().nullable(),
  createdAt: z.number(),
  updatedAt: z.number(),
});
export type SessionSummary = z.infer<typeof SessionSummary>;

/** A group in the sidebar. */
export const SessionGroup = z.object({
  id: z.string(),
  name: z.string(),
  collapsed: z.boolean(),
  createdAt: z.number(),
});
export type SessionGroup = z.infer<typeof SessionGroup>;

/** A message that waits until the busy agent picks it up at its next step. */
export const OutboxMessage = z.object({
  id: z.string(),
  parts: z.array(Part),
  /** In a shared session, who wrote it; missing: the host. */
  author: z.string().optional(),
  /** It joins another participant's running turn instead of waiting for one of its own. */
  joinTurn: z.boolean().optional(),
  answerWith: z.string().optional(),
});
export type OutboxMessage = z.infer<typeof OutboxMessage>;

export const Todo = z.object({
  content: z.string(),
  status: z.enum(["pending", "in_progress", "completed"]),
  /** What is shown while it is in progress. */
  activeForm: z.string().optional(),
});
export type Todo = z.infer<typeof Todo>;

export const LoopSchedule = z.object({
  intervalMs: z.int().min(1),
  runs: z.int().min(0),
  /** Null once the loop has ended. */
  nextAt: z.number().nullable(),
  /** It came due while the session was busy, and sends as soon as that is idle. */
  waiting: z.boolean(),
});
export type LoopSchedule = z.infer<typeof LoopSchedule>;

export const BackgroundTask = z.object({
  id: z.string(),
  kind: z.enum(["command", "agent", "loop"]),
  title: z.string(),
  command: z.string().nullable(),
  /** Where a sub-agent works. */
  sessionId: z.string().nullable(),
  /** The parent's turn went on without waiting for this sub-agent. */
  background: z.boolean(),
  loop: LoopSchedule.nullable(),
  startedAt: z.number(),
  endedAt: z.number().nullable(),
  status: z.enum(["running", "done", "failed", "stopped"]),
  exitCode: z.int().nullable(),
});
export type BackgroundTask = z.infer<typeof BackgroundTask>;

/** What a background command put out from some character on; `offset` is where to read on. */
export const TaskOutput = z.object({
  output: z.string(),
  offset: z.int(),
  truncated: z.boolean(),
  running: z.boolean(),
  exitCode: z.int().nullable(),
});
export type TaskOutput = z.infer<typeof TaskOutput>;

export const Tokens = z.int().min(0);
export type Tokens = z.infer<typeof Tokens>;

/** How much of the model's context window the next request fills. */
export const ContextUsage = z.object({
  used: Tokens,
  limit: z.int().min(1),
  /** Above it the conversation is compacted. */
  threshold: Tokens,
  /** They add up to `used`. */
  categories: z.object({
    systemPrompt: Tokens,
    systemTools: Tokens,
    mcpTools: Tokens,
    skills: Tokens,
    messages: Tokens,
  }),
  /** As seen for this model, for live estimates. */
  charsPerToken: z.number().positive(),
});
export type ContextUsage = z.infer<typeof ContextUsage>;

/** What a session used so far, its sub-agents included. */
export const SessionUsage = z.object({
  requests: Tokens,
  input: Tokens,
  output: Tokens,
  cacheRead: Tokens,
  cacheWrite: Tokens,
  /** Null when no request had a price. */
  costUsd: z.number().min(0).nullable(),
  tokensPerSecond: z.number().min(0).nullable(),
});
export type SessionUsage = z.infer<typeof SessionUsage>;

/** What holds a reply up before its first token, or while it is silent. */
export const RunPhase = z.enum(["loading", "reading", "waking", "retrying", "quiet", "thinking"]);
export type RunPhase = z.infer<typeof RunPhase>;

/** Which try waits, while the phase is `retrying`. */
const RetryAttempt = z.int().min(1).max(10);

/** The predicted next message of the person. */
const Suggestion = z.string().max(200);

/**
 * A session's whole state. A client applies to it the run events whose number is greater than
 * `seq`, and asks for it again after `compacted`, `branch` and `resync`.
 */
export const SessionSnapshot = z.object({
  session: SessionSummary,
  /** The active branch from its root; a reply that streams has the parts streamed so far. */
  messages: z.array(Message),
  /** For messages with alternatives: the ids of all of them, their own included, oldest first. */
  siblings: z.record(z.string(), z.array(z.string())),
  streamingMessageId: z.string().nullable(),
  pending: PendingInteraction.nullable(),
  todos: z.array(Todo),
  tasks: z.array(BackgroundTask),
  /** By call id, the end of what running calls put out. */
  toolOutput: z.record(z.string(), z.string()),
  toolProgress: z.record(z.string(), ImageProgress).optional(),
  context: ContextUsage.nullable(),
  compacting: z.boolean(),
  /** How many requests are ahead on the model's server. */
  queued: z.int().min(0).nullable(),
  phase: RunPhase.nullable(),
  retryAttempt: RetryAttempt.optional(),
  suggestion: Suggestion.nullish(),
  limitWarning: LimitWarning.nullish(),
  outbox: z.array(OutboxMessage),
  /** By message id; sent for shared sessions. */
  reactions: z
    .record(z.string(), z.array(z.object({ emoji: z.string(), participants: z.array(z.string()) })))
    .optional(),
  runStartedAt: z.number().nullish(),
  /** The last run event that is already part of this state. */
  seq: z.int().min(0),
});
export type SessionSnapshot = z.infer<typeof SessionSnapshot>;

/** One change in a session. Lists come whole and replace what was there. */
export const RunEvent = z.discriminatedUnion("type", [
  /** A message was stored, or changed and is sent again whole. */
  z.object({ type: z.literal("message"), message: Message }),
  /** Streamed text to append to a part; `tool_input` is a call's raw JSON, for display only. */
  z.object({
    type: z.literal("delta"),
    messageId: z.string(),
    index: z.int().min(0),
    kind: z.enum(["text", "thinking", "tool_input"]),
    text: z.string(),
  }),
  /** A part was added or replaced. */
  z.object({
    type: z.literal("part"),
    messageId: z.string(),
    index: z.int().min(0),
    part: Part,
  }),
  /** A reply ended. */
  z.object({
    type: z.literal("done"),
    messageId: z.string(),
    usage: Usage.nullable(),
    /** As a rule a `StopReason`, but one that a newer host adds must not break the stream. */
    stopReason: z.string().nullable(),
    error: MessageError.nullable(),
  }),
  z.object({
    type: z.literal("status"),
    status: SessionStatus,
    runStartedAt: z.number().optional(),
  }),
  z.object({ type: z.literal("context"), context: ContextUsage }),
  z.object({ type: z.literal("title"), title: z.string() }),
  z.object({ type: z.literal("artifact"), artifact: ArtifactSummary }),
  z.object({ type: z.literal("compacting"), active: z.boolean() }),
  z.object({ type: z.literal("compacted"), summaryMessageId: z.string() }),
  /** The active branch was switched or rewound. */
  z.object({ type: z.literal("branch") }),
  z.object({ type: z.literal("suggestion"), text: Suggestion.nullable() }),
  z.object({ type: z.literal("limit_warning"), warning: LimitWarning.nullable() }),
  z.object({ type: z.literal("queued"), ahead: z.int().min(0).nullable() }),
  z.object({
    type: z.literal("phase"),
    phase: RunPhase.nullable(),
    retryAttempt: RetryAttempt.optional(),
  }),
  z.object({ type: z.literal("outbox"), items: z.array(OutboxMessage) }),
  z.object({ type: z.literal("todos"), todos: z.array(Todo) }),
  z.object({ type: z.literal("tasks"), tasks: z.array(BackgroundTask) }),
  /** The next piece of a running call's output. */
  z.object({
    type: z.literal("tool_output"),
    messageId: z.string(),
    callId: z.string(),
    text: z.string(),
  }),
  z.object({
    type: z.literal("tool_progress"),
    messageId: z.string(),
    callId: z.string(),
    progress: ImageProgress,
  }),
  z.object({ type: z.literal("pending"), pending: PendingInteraction.nullable() }),
  /** Who takes part now; nobody once the session is no longer shared. */
  z.object({ type: z.literal("presence"), participants: z.array(Participant) }),
  z.object({ type: z.literal("typing"), participantId: z.string() }),
  /** A guest's computer lost the host, or found it again. */
  z.object({ type: z.literal("host_away"), away: z.boolean() }),
  /** A guest's computer is connected to the host again. */
  z.object({ type: z.literal("resync") }),
  z.object({
    type: z.literal("reaction"),
    messageId: z.string(),
    participantId: z.string(),
    emoji: z.string(),
    on: z.boolean(),
  }),
]);
export type RunEvent = z.infer<typeof RunEvent>;
