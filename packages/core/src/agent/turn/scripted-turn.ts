/*
 * Sets up everything a turn needs in a test, with the model, the clock and the randomness under
 * the test's control, and offers small builders for the model's replies. The adapter plays one
 * script entry for each request and records the request, while messages go through a real
 * repository. The returned object exposes the same stop controller, events and requests that the
 * options use, so a test can step in during a run and look at the outcome afterwards. `outline`
 * turns stored messages into short lines to compare.
 */
import type { RunEvent } from "@velmora/protocol/domain";
import type { Message, Part, StopReason } from "@velmora/protocol/messages";
import type { ChatRequest, StreamEvent } from "../../providers/model-adapter.ts";
import { ScriptedClock } from "../../scripted-clock.ts";
import { newMessage } from "../../sessions/new-message.ts";
import { SessionRepo } from "../../sessions/session-repo.ts";
import { openDatabase } from "../../store/open-database.ts";
import { type DescribedTool, textOutput } from "../../tools/agent-tool.ts";
import type { TurnOptions } from "./turn-options.ts";

/** What the model answers to one request: events, or a function that streams or throws. */
export type ScriptedReply =
  readonly StreamEvent[] | ((clock: ScriptedClock) => Iterable<StreamEvent>);

/**
 * For tests: a conversation in a real store, with a model that answers from a script and a clock
 * whose waits take no time. Once the script is used up, the model goes on with its last reply.
 */
export async function scriptedTurn(script: readonly ScriptedReply[]) {
  const repo = new SessionRepo(openDatabase(":memory:"));
  const { id: sessionId } = await repo.create({ mode: "code" });
  await repo.insertMessage(personSays(sessionId, "Go on"));
  const stop = new AbortController();
  const clock = new ScriptedClock();
  const requests: ChatRequest[] = [];
  const events: RunEvent[] = [];

  const options: TurnOptions = {
    sessionId,
    repo,
    adapter: {
      type: "scripted",
      async *stream(request) {
        // Must be read before the push below, as the number of earlier requests is the index. With
        // two entries, three requests get entries 0, 1 and 1; an empty script gives a reply
        // without events.
        const reply = script[Math.min(requests.length, script.length - 1)] ?? [];
        requests.push(request);
        yield* typeof reply === "function" ? reply(clock) : reply;
      },
    },
    model: { ref: "test/model", modelId: "model", contextLength: 100_000 },
    system: [{ text: "You help." }],
    tools: [echoTool],
    effort: null,
    signal: stop.signal,
    emit: (event) => events.push(event),
    // Reads the history anew at each call, so a later step sees the tool results stored before it.
    prepare: async () => ({ messages: await repo.history(sessionId), maxOutputTokens: 1_000 }),
    clock,
    random: () => 0.5,
  };
  const stored = async () => (await repo.branch(sessionId)).messages;
  return { options, repo, sessionId, stop, clock, requests, events, stored };
}

export const echoTool: DescribedTool = {
  name: "Echo",
  description: "Says what it is told.",
  inputSchema: { type: "object", properties: { text: { type: "string" } } },
  readOnly: true,
  run: async (input) => textOutput(JSON.stringify(input)),
};

export const says = (text: string, reason: StopReason = "end"): StreamEvent[] => [
  { type: "text", delta: text },
  { type: "finish", reason },
];

/**
 * Shared by all turns in a module, so two calls of `callsTool` never give the same id. A
 * ready-made reply that the script repeats does carry its id again.
 */
let calls = 0;

export function callsTool(name: string, input: unknown = {}): StreamEvent[] {
  const id = `call-${++calls}`;
  return [
    { type: "tool_call_start", id, name },
    { type: "tool_call_end", id, input },
    { type: "finish", reason: "tool_use" },
  ];
}

/**
 * Just the closing event, so that a test can put partial text before it in the same reply.
 */
export const fails = (code: string, retryable = true): StreamEvent => ({
  type: "finish",
  reason: "error",
  error: { code, message: `It failed: ${code}.`, retryable },
});

export const personSays = (sessionId: string, text: string): Omit<Message, "createdAt"> => ({
  ...newMessage(sessionId, { role: "user", parts: [{ type: "text", text }] }),
  parentId: null,
});

/** A message in one line: who, what and how it ended. */
export function outline({ role, parts, stopReason }: Message): string {
  return [role, ...parts.map(outlineOf), ...(stopReason ? [`(${stopReason})`] : [])].join(" ");
}

function outlineOf(part: Part): string {
  switch (part.type) {
    case "text":
    case "thinking":
    case "context":
      return `${part.type}:${part.text}`;
    case "tool_call":
      return `call:${part.name}`;
    case "tool_result":
      // The template joins several items with commas: a text `x` and an image become
      // `result:x,[image]`.
      return `result:${part.content.map((item) => (item.type === "text" ? item.text : "[image]"))}`;
    default:
      return part.type;
  }
}
