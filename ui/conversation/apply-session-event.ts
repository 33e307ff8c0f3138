/*
 * Turns a session state and one run event into the next state, leaving the given one unchanged.
 * applySessionEvent first clears the phase if the event is output of the streaming reply, then
 * picks a case by type; messages, deltas, done and status have helpers of their own. Text grows
 * inside a message's parts, while tool input is gathered beside them in toolInputs. A message has
 * to arrive before its parts and text, which are dropped otherwise.
 */
import type { RunEvent } from "@velmora/protocol/domain";
import { type Message, type Part, StopReason } from "@velmora/protocol/messages";
import { toggleReaction } from "./reactions.ts";
import { type SessionState, toolInputKey } from "./session-state.ts";

type EventOf<Type extends RunEvent["type"]> = Extract<RunEvent, { type: Type }>;

/** What is kept of a running call's output: a view shows its end. */
const maxToolOutput = 30_000;

/** The state after one event. The store registry decides which events come here, and counts them. */
export function applySessionEvent(state: SessionState, event: RunEvent): SessionState {
  // The cases must build on `before`: spreading `state` instead would bring the old phase back.
  const before = endsWaiting(state, event) ? { ...state, phase: null } : state;
  switch (event.type) {
    case "message":
      return applyMessage(before, event.message);
    case "part":
      return updateMessage(before, event.messageId, (message) => ({
        ...message,
        parts: withPart(message.parts, event.index, event.part),
      }));
    case "delta":
      return applyDelta(before, event);
    case "done":
      return applyDone(before, event);
    case "status":
      return applyStatus(before, event);
    case "context":
      return { ...before, context: event.context };
    case "title":
      return withSession(before, { title: event.title });
    case "artifact": {
      // Keyed by id, so an artifact that comes again takes the place of its earlier form.
      const artifacts = { ...before.artifacts, [event.artifact.id]: event.artifact };
      return { ...before, artifacts };
    }
    case "compacting":
      return { ...before, compacting: event.active };
    case "compacted":
      return { ...before, context: null };
    case "suggestion":
      return { ...before, suggestion: event.text };
    case "limit_warning":
      return { ...before, limitWarning: event.warning };
    case "queued":
      return { ...before, queued: event.ahead };
    case "phase": {
      // The attempt number goes with any other phase, so a 3 doesn't outlast the retrying.
      const retryAttempt = event.phase === "retrying" ? event.retryAttempt : undefined;
      return { ...before, phase: event.phase, retryAttempt };
    }
    case "outbox": {
      // An item without an author yields an empty list, which flatMap leaves out.
      const authors = event.items.flatMap(({ author }) => author ?? []);
      return { ...before, outbox: event.items, typing: dropTyping(before.typing, authors) };
    }
    case "todos":
      return { ...before, todos: event.todos };
    case "tasks":
      return { ...before, tasks: event.tasks };
    case "pending":
      return { ...before, pending: event.pending };
    case "tool_progress": {
      // Progress replaces what was there, while the output in the next case is appended.
      const toolProgress = { ...before.toolProgress, [event.callId]: event.progress };
      return { ...before, toolProgress };
    }
    case "tool_output": {
      // Cut after joining, so it is the newest text that stays: 29,999 characters and 2 more
      // become the last 30,000.
      const output = ((before.toolOutput[event.callId] ?? "") + event.text).slice(-maxToolOutput);
      return { ...before, toolOutput: { ...before.toolOutput, [event.callId]: output } };
    }
    case "presence":
      return { ...before, participants: event.participants };
    case "typing":
      // Holds the time of each participant's latest sign of typing; a repeat overwrites it.
      return { ...before, typing: { ...before.typing, [event.participantId]: Date.now() } };
    case "host_away":
      return { ...before, hostAway: event.away };
    case "reaction": {
      const { messageId, participantId, emoji, on } = event;
      const reactions = toggleReaction(before.reactions?.[messageId], participantId, emoji, on);
      return { ...before, reactions: { ...before.reactions, [messageId]: reactions } };
    }
    default:
      // `branch` and `resync` load the conversation again; what a newer backend adds is nothing here.
      return before;
  }
}

/** The same state when no message has the id. */
export function updateMessage(
  state: SessionState,
  messageId: string,
  update: (message: Message) => Message,
): SessionState {
  // Nearly all changes concern one of the newest messages.
  const index = state.messages.findLastIndex(({ id }) => id === messageId);
  // An unknown id gives index -1, which reads as undefined and is caught below.
  const message = state.messages[index];
  if (!message) return state;
  const updated = update(message);
  // An update that returns its own argument says that nothing changed, and the state object is
  // then kept.
  return updated === message ? state : { ...state, messages: state.messages.with(index, updated) };
}

/** The same map when none of the participants is in it. */
export function dropTyping(
  typing: SessionState["typing"],
  participantIds: readonly string[],
): SessionState["typing"] {
  if (!typing || !participantIds.some((id) => id in typing)) return typing;
  return Object.fromEntries(Object.entries(typing).filter(([id]) => !participantIds.includes(id)));
}

/** The reply's first output ends what held it up. */
function endsWaiting(state: SessionState, event: RunEvent): boolean {
  const isOutput = event.type === "part" || event.type === "delta";
  // Output of another message leaves the phase alone. Where the phase is already null, no copy of
  // the state is needed.
  return state.phase !== null && isOutput && event.messageId === state.streamingMessageId;
}

function applyMessage(state: SessionState, message: Message): SessionState {
  // A known id means that the message came again, as a retried reply does. It is replaced in its
  // place, and what follows it stays.
  if (state.messages.some(({ id }) => id === message.id)) {
    const inputs = Object.entries(state.toolInputs);
    // Input gathered for the earlier form would otherwise run together with the new pieces. For
    // the id r this drops r:1, but thanks to the colon not r2:1.
    const kept = inputs.filter(([key]) => !key.startsWith(`${message.id}:`));
    return {
      ...updateMessage(state, message.id, () => message),
      toolInputs: kept.length === inputs.length ? state.toolInputs : Object.fromEntries(kept),
    };
  }
  const parentIndex = message.parentId
    ? state.messages.findLastIndex(({ id }) => id === message.parentId)
    : -1;
  // What followed the parent until now; undefined when the parent came last.
  const replaced = state.messages[parentIndex + 1];
  const isAuthored = message.role === "user" && message.author !== undefined;
  // All that follows the parent is cut, since the message starts another branch: q, a with a new b
  // under q becomes q, b. An unfinished reply becomes the streaming one, and a tool message clears
  // the live output and progress of the calls. A user message with an author also ends that
  // author's typing.
  return {
    ...state,
    messages: [...state.messages.slice(0, parentIndex + 1), message],
    siblings: siblingsWith(state.siblings, replaced, message),
    ...(message.role === "assistant" &&
      message.stopReason === null && { streamingMessageId: message.id }),
    ...(message.role === "tool" && { toolOutput: {}, toolProgress: {} }),
    typing: isAuthored ? dropTyping(state.typing, [message.author ?? ""]) : state.typing,
  };
}

function siblingsWith(
  siblings: SessionState["siblings"],
  replaced: Message | undefined,
  message: Message,
): SessionState["siblings"] {
  // A message that merely goes on from the last one replaces nothing, and one with another parent
  // is no sibling.
  if (!replaced || replaced.parentId !== message.parentId) return siblings;
  // Each member maps to the same full list, in order of arrival. If a has no entry yet, the list
  // starts with a; b makes it a, b for both, and a later c makes it a, b, c for all three.
  const all = [...(siblings[replaced.id] ?? [replaced.id]), message.id];
  return { ...siblings, ...Object.fromEntries(all.map((id) => [id, all])) };
}

function applyDelta(state: SessionState, event: EventOf<"delta">): SessionState {
  const { messageId, index, kind, text } = event;
  // The pieces are fragments of JSON, such as {"path":, so they are joined as plain text under a
  // key like r:1 and the part itself stays as it is.
  if (kind === "tool_input") {
    const key = toolInputKey(messageId, index);
    const toolInputs = { ...state.toolInputs, [key]: (state.toolInputs[key] ?? "") + text };
    return { ...state, toolInputs };
  }
  return updateMessage(state, messageId, (message) => {
    const part = message.parts[index];
    // A delta for a missing part, or for one that holds no running text, changes nothing.
    if (part?.type !== "text" && part?.type !== "thinking") return message;
    return { ...message, parts: message.parts.with(index, { ...part, text: part.text + text }) };
  });
}

function applyDone(state: SessionState, event: EventOf<"done">): SessionState {
  const { messageId, usage, error } = event;
  // A reason that a newer host adds still ends the reply.
  const stopReason = StopReason.safeParse(event.stopReason).data ?? "end";
  const ended = updateMessage(state, messageId, (message) => ({
    ...message,
    usage,
    stopReason,
    error,
  }));
  // A done for another message must not end the reply that is streaming now.
  return state.streamingMessageId === messageId ? { ...ended, streamingMessageId: null } : ended;
}

function applyStatus(state: SessionState, event: EventOf<"status">): SessionState {
  const { status } = event;
  const isGoingOn = status === "running" || status === "waiting";
  // A start time in the event wins. Without one, running and waiting keep the old time and any
  // other status clears it. The streaming message and the phase last only while running, so
  // waiting clears them though the run goes on.
  return {
    ...withSession(state, { status }),
    runStartedAt: event.runStartedAt ?? (isGoingOn ? state.runStartedAt : null),
    ...(status !== "running" && { streamingMessageId: null, phase: null }),
  };
}

function withSession(
  state: SessionState,
  patch: Partial<NonNullable<SessionState["session"]>>,
): SessionState {
  // Without a session there is nothing to patch, and the same state comes back.
  return state.session ? { ...state, session: { ...state.session, ...patch } } : state;
}

function withPart(parts: readonly Part[], index: number, part: Part): Part[] {
  // A part beyond the next free place can't be set: the list would have a hole.
  if (index > parts.length) return [...parts];
  // With two parts, index 2 appends and index 1 replaces the second.
  return index === parts.length ? [...parts, part] : parts.with(index, part);
}
