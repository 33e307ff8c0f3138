/*
 * Pins down what the session schemas and run events accept, refuse and drop. Valid fixtures come
 * first and must parse to exactly themselves. The refused cases then spread such a fixture and
 * spoil one field, so the failure can only come from that field. Events are tested apart: accepted
 * ones lose unknown keys, and malformed ones fail.
 */
import { expect, test } from "vitest";
import {
  BackgroundTask,
  ContextUsage,
  LoopSchedule,
  RunEvent,
  SessionSnapshot,
  SessionSummary,
} from "./domain.ts";

/**
 * Leaves out the optional keys, among them `groupId`, `archivedAt` and `temporary`, which may also
 * be null; a later row passes those three as null.
 */
const session = {
  id: "s1",
  mode: "chat",
  workspaceId: null,
  permissionMode: null,
  title: "",
  projectId: null,
  model: null,
  effort: null,
  connectorsOff: [],
  research: false,
  status: "idle",
  pinnedAt: null,
  createdAt: 1,
  updatedAt: 1,
};
const coop = { role: "host", hostName: "Ann", participants: 2 };
const snapshot = {
  session,
  messages: [],
  siblings: {},
  streamingMessageId: null,
  pending: null,
  todos: [],
  tasks: [],
  toolOutput: {},
  context: null,
  compacting: false,
  queued: null,
  phase: null,
  outbox: [],
  seq: 0,
};
/**
 * `used` is above `limit` on purpose: the schema doesn't compare the two, so an overfull context
 * still parses. The categories add up to 9, the same as `used`.
 */
const context = {
  used: 9,
  limit: 8,
  threshold: 6,
  categories: { systemPrompt: 1, systemTools: 1, mcpTools: 0, skills: 0, messages: 7 },
  charsPerToken: 3.5,
};
const loop = { intervalMs: 1, runs: 0, nextAt: null, waiting: false };
/**
 * The exit code may be negative, since the schema only asks for an integer.
 */
const task = {
  id: "t1",
  kind: "command",
  title: "Build",
  command: "make",
  sessionId: null,
  background: false,
  loop: null,
  startedAt: 1,
  endedAt: 2,
  status: "failed",
  exitCode: -1,
};

// What is absent must stay absent: readers take it as the older behaviour.
test.each([
  [SessionSummary, session],
  [SessionSummary, { ...session, groupId: null, archivedAt: null, temporary: null, coop }],
  [SessionSummary, { ...session, groupId: "g", archivedAt: 1, temporary: "fresh" }],
  [SessionSnapshot, snapshot],
  [ContextUsage, context],
  [LoopSchedule, loop],
  [BackgroundTask, task],
])("accepted as it is, case %#", (schema, value) => {
  // `toStrictEqual` tells a missing key from one set to undefined, so a default added to a schema
  // would fail here. A key that the schema doesn't know would be stripped and fail as well.
  expect(schema.parse(value)).toStrictEqual(value);
});

/**
 * One more than the eight that `knocking` may hold.
 */
const knocking = Array.from({ length: 9 }, (_, index) => ({ id: `k${index}`, name: "Bo" }));

test.each([
  [SessionSummary, { ...session, connectorsOff: undefined }],
  [SessionSummary, { ...session, status: "busy" }],
  [SessionSummary, { ...session, temporary: "secret" }],
  [SessionSummary, { ...session, coop: { ...coop, participants: 2.5 } }],
  [SessionSummary, { ...session, coop: { ...coop, knocking } }],
  [SessionSnapshot, { ...snapshot, outbox: undefined }],
  [SessionSnapshot, { ...snapshot, seq: -1 }],
  [SessionSnapshot, { ...snapshot, suggestion: "x".repeat(201) }],
  [ContextUsage, { ...context, limit: 0 }],
  [ContextUsage, { ...context, charsPerToken: 0 }],
  [ContextUsage, { ...context, categories: { ...context.categories, skills: undefined } }],
  [LoopSchedule, { ...loop, intervalMs: 0 }],
  [BackgroundTask, { ...task, exitCode: 0.5 }],
])("refused, case %#", (schema, value) => {
  expect(schema.safeParse(value).success).toBe(false);
});

test.each([
  { type: "branch" },
  { type: "resync" },
  { type: "done", messageId: "m", usage: null, stopReason: "paused", error: null },
  { type: "phase", phase: "quiet", retryAttempt: 10 },
  { type: "suggestion", text: null },
  { type: "queued", ahead: 0 },
  { type: "presence", participants: [] },
])("event $type passes without keys that it doesn't know", (event) => {
  // Unknown keys are dropped rather than refused, so a client can still read events from a newer
  // sender that adds fields.
  expect(RunEvent.parse({ ...event, later: 1 })).toStrictEqual(event);
});

test.each([
  { type: "news" },
  { type: "delta", messageId: "m", index: -1, kind: "text", text: "" },
  { type: "delta", messageId: "m", index: 0, kind: "sound", text: "" },
  { type: "phase", phase: "retrying", retryAttempt: 0 },
  { type: "phase", phase: "retrying", retryAttempt: 11 },
  { type: "suggestion", text: "x".repeat(201) },
  { type: "queued", ahead: 0.5 },
])("event refused, case %#", (event) => {
  // An unknown `type` fails at the discriminator; the retry attempts 0 and 11 lie just outside the
  // range of 1 to 10.
  expect(RunEvent.safeParse(event).success).toBe(false);
});
