/*
 * Builds messages, parts and session snapshots for tests out of defaults. What the caller passes
 * is spread last and so wins over the default of the same name.
 */
import type { SessionSnapshot } from "@velmora/protocol/domain";
import type { Message, Part } from "@velmora/protocol/messages";

/** A stored message of a made-up conversation; what a test doesn't name is as in an ordinary one. */
export const trialMessage = (message: Partial<Message> & Pick<Message, "id">): Message => ({
  sessionId: "s1",
  parentId: null,
  role: "assistant",
  parts: [],
  model: null,
  usage: null,
  stopReason: message.role === "assistant" ? "end" : null,
  error: null,
  kind: "normal",
  summarizesThroughId: null,
  createdAt: 0,
  ...message,
});

export const text = (value: string): Part => ({ type: "text", text: value });
export const thinking = (value: string): Part => ({ type: "thinking", text: value });
/**
 * The id is what a tool result refers to, so calls within one test need different ids.
 */
export const call = (id: string, name: string, input: unknown = {}): Part => ({
  type: "tool_call",
  id,
  name,
  input,
});

/**
 * The spread is shallow: a `session` passed in replaces the default one whole and isn't merged
 * with it, so it has to bring its other fields along.
 */
export const trialSnapshot = (snapshot: Partial<SessionSnapshot> = {}): SessionSnapshot => ({
  session: {
    id: "s1",
    mode: "chat",
    workspaceId: null,
    permissionMode: null,
    title: "Bread",
    projectId: null,
    model: null,
    effort: null,
    connectorsOff: [],
    research: false,
    status: "idle",
    pinnedAt: null,
    createdAt: 0,
    updatedAt: 0,
  },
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
  seq: 4,
  ...snapshot,
});
