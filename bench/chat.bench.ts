/*
 * Measures what the chat service adds to each piece of a streamed reply. The same scripted reply
 * runs once through the service and once straight to the subscribers, and both sides write every
 * event out as JSON ten times, so the ratio shows the service's share. The rounds alternate, and
 * the fastest of each side counts.
 */
import {
  type ScriptedChatOptions,
  scriptedChat,
} from "../packages/core/src/agent/scripted-chat.ts";
import type { StreamEvent } from "../packages/core/src/providers/model-adapter.ts";
import { newId } from "../packages/core/src/store/new-id.ts";
import type { Figure } from "./figure.ts";

const PIECES = 20_000;
const SUBSCRIBERS = 10;
const ROUNDS = 5;

async function* reply(): AsyncIterable<StreamEvent> {
  for (let piece = 0; piece < PIECES; piece++) yield { type: "text", delta: "word " };
  yield { type: "finish", reason: "end" };
}

/** Hands each event to everybody who has the conversation open, written out once for each. */
function subscribers() {
  // Adding up and returning the lengths gives the written text a use, so the work is less likely
  // to be optimized away.
  let characters = 0;
  return (event: object) => {
    for (let subscriber = 0; subscriber < SUBSCRIBERS; subscriber++) {
      characters += JSON.stringify({ subscriber, event }).length;
    }
    return characters;
  };
}

/** Microseconds for each piece of a reply that the chat service streams. */
async function streamedTime(): Promise<number> {
  const tell = subscribers();
  let pieces = 0;
  const sessionEvent: ScriptedChatOptions["sessionEvent"] = (sessionId, seq, event) => {
    if (event.type === "delta") pieces++;
    tell({ sessionId, seq, event });
  };
  const { say, idle, end } = await scriptedChat(reply, { sessionEvent });
  const start = performance.now();
  await say("Write a book");
  // `say` alone does not mark the end of the reply; the clock runs until the service is idle, and
  // `end` stays outside it.
  await idle();
  const time = performance.now() - start;
  await end();
  // A run that lost or joined pieces would look faster than it was, so it fails. One piece fewer
  // than sent still passes.
  if (pieces < PIECES - 1) throw new Error(`Only ${pieces} pieces arrived.`);
  // From milliseconds for all to microseconds for one: 400 ms for 20,000 pieces are 20 µs.
  return (time * 1_000) / PIECES;
}

/** The same pieces from the model straight to the subscribers, in the same words. */
async function bareTime(): Promise<number> {
  const tell = subscribers();
  const [sessionId, messageId] = [newId(), newId()];
  const start = performance.now();
  let seq = 0;
  for await (const piece of reply()) {
    // The finishing event goes out too, as a delta with empty text.
    const text = piece.type === "text" ? piece.delta : "";
    const event = { type: "delta", messageId, index: 0, kind: "text", text };
    tell({ sessionId, seq: ++seq, event });
  }
  return ((performance.now() - start) * 1_000) / PIECES;
}

export const figures: readonly Figure[] = [
  {
    name: "chat: a streamed piece with ten subscribers",
    unit: "µs",
    better: "lower",
    aim: 2,
    measure: async () => {
      let bare = Number.POSITIVE_INFINITY;
      let streamed = Number.POSITIVE_INFINITY;
      for (let round = 0; round < ROUNDS; round++) {
        bare = Math.min(bare, await bareTime());
        streamed = Math.min(streamed, await streamedTime());
      }
      return { value: streamed, ratio: streamed / bare };
    },
  },
];
