/*
 * Checks which of a session's in-memory states survive each moment of its life. The helper fill
 * puts something into the states, kept names those that still hold something, and the tests
 * compare the names after calling the memories directly or after running a real chat. A new state
 * belongs in all three of fill, kept and ALL, or its clearing goes unchecked.
 */
import type { OutboxMessage, RunEvent } from "@velmora/protocol/domain";
import { expect, test } from "vitest";
import { endless, type scriptedChat, words } from "../scripted-chat.ts";
import { trialChat } from "../trial-chat.ts";
import { says } from "../turn/scripted-turn.ts";

type Started = Awaited<ReturnType<typeof scriptedChat>>;

const waiting: OutboxMessage = { id: "waits", parts: words("And then?") };
/**
 * The values are chosen to differ from the empty state, so that kept can tell a filled state from
 * a cleared one.
 */
const told: readonly RunEvent[] = [
  { type: "suggestion", text: "Thanks" },
  {
    type: "limit_warning",
    warning: { key: "tokensPerDay", used: 8, max: 10, resetsAt: null, message: "Nearly" },
  },
  {
    type: "context",
    context: {
      used: 1,
      limit: 2,
      threshold: 2,
      categories: { systemPrompt: 1, systemTools: 0, mcpTools: 0, skills: 0, messages: 0 },
      charsPerToken: 4,
    },
  },
  { type: "queued", ahead: 1 },
  { type: "phase", phase: "quiet" },
  { type: "compacting", active: true },
  { type: "tool_output", messageId: "m", callId: "c", text: "Out" },
  {
    type: "tool_progress",
    messageId: "m",
    callId: "c",
    progress: { phase: "generating", step: 1 },
  },
];

/** Puts something into every state that a session has in memory. */
function fill({ parts, sessionId: id }: Started): void {
  const { events, notices, outbox, coopTurns, subAgents } = parts;
  for (const event of told) events.emit(id, event);
  events.showReply(id, "m", words("Well"));
  notices.add(id, { part: { type: "context", text: "Ended" }, wake: true });
  notices.countWake(id);
  outbox.add(id, waiting);
  // This and the waiting move below don't appear in kept; the end of the first test checks them by
  // taking them out.
  outbox.interrupt(id, waiting);
  outbox.moveLater(id, "folder");
  coopTurns.guestJoins(id);
  coopTurns.heardFrom(id, "cli");
  subAgents.beginBudget(id, false);
}

/** Names what a session still has in memory. */
function kept({ parts, sessionId: id }: Started): string[] {
  const { events, notices, outbox, coopTurns, subAgents } = parts;
  const state = events.snapshot(id);
  // Each fact is reduced to something truthy while the state is held. The queue is compared with
  // null because 0 ahead is still a place in it.
  const facts = {
    seq: state.seq > 0,
    reply: events.reply(id),
    context: state.context,
    compacting: state.compacting,
    queued: state.queued !== null,
    phase: state.phase,
    suggestion: state.suggestion,
    limitWarning: state.limitWarning,
    toolOutput: Object.keys(state.toolOutput).length,
    toolProgress: Object.keys(state.toolProgress ?? {}).length,
    notice: notices.sessionsWaiting().includes(id),
    wake: notices.wantsTurn(id),
    outbox: outbox.items(id).length,
    guestJoined: coopTurns.hasGuestJoined(id),
    app: coopTurns.appOf(id),
    budget: subAgents.budgetOf(id),
  };
  return Object.entries(facts).flatMap(([name, value]) => (value ? [name] : []));
}

/**
 * In the same order as the facts in kept, since the arrays are compared in order.
 */
const ALL = [
  ...["seq", "reply", "context", "compacting", "queued", "phase", "suggestion", "limitWarning"],
  ...["toolOutput", "toolProgress", "notice", "wake", "outbox", "guestJoined", "app", "budget"],
];
const without = (...gone: string[]) => ALL.filter((name) => !gone.includes(name));

test("each moment of a session's life clears what belongs to it, and nothing else", async () => {
  const started = await trialChat(endless);
  const { chat, parts, sessionId, say, heard } = started;
  const { memories, outbox } = parts;
  fill(started);
  expect(kept(started)).toEqual(ALL);

  // The call is optional because a memory implements only the moments that matter to it. The wake
  // count goes here, but the notice itself stays.
  for (const memory of memories) memory.turnStarting?.(sessionId);
  expect(kept(started)).toEqual(without("suggestion", "limitWarning", "wake"));

  // Filled again before the next moment, so what the last one cleared can't pass for this one's
  // work.
  fill(started);
  for (const memory of memories) memory.runBegan?.(sessionId);
  expect(kept(started)).toEqual(without("guestJoined"));

  fill(started);
  for (const memory of memories) memory.runEnded?.(sessionId);
  expect(kept(started)).toEqual(without("reply", "toolOutput", "toolProgress", "budget"));

  // Letting go clears what the end of a run clears, and also the queue place, phase and
  // compacting, which a run would otherwise end itself.
  fill(started);
  for (const memory of memories) memory.letGo?.(sessionId);
  expect(kept(started)).toEqual(
    without("reply", "toolOutput", "toolProgress", "budget", "queued", "phase", "compacting"),
  );

  // Not filled again: discarding has to remove what letting go left behind, even the event number.
  for (const memory of memories) memory.discard?.(sessionId);
  expect(kept(started)).toEqual([]);

  // Now the same through the chat itself, while a reply is streaming, so that nothing the stopped
  // run does may bring a state back.
  await say("Hi");
  await heard("part");
  fill(started);
  await chat.discard(sessionId);
  expect(kept(started)).toEqual([]);
  expect(outbox.takeMove(sessionId)).toBeUndefined();
  expect(outbox.takeInterrupting(sessionId)).toEqual([]);
});

test("nothing is left of a run that ended but what describes the latest turn", async () => {
  const started = await trialChat(() => says("Hello"));
  await started.say("Hi");
  await started.idle();
  // The number stays so that later events count on from it, and the context stays as the latest
  // measure of the window.
  expect(kept(started)).toEqual(["seq", "context"]);
  expect(started.parts.coopTurns.actorOf(started.sessionId)?.shared).toBe(false);
});
