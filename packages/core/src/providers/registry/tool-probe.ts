/*
 * Sends one question with one tool to a model and reads the whole reply, to see whether a tool
 * call with an object as its input comes back. Every outcome told by events ends in a `ToolProbe`,
 * but an error thrown by the stream reaches the caller.
 */
import type { ModelInfo } from "@velmora/protocol/models";
import { isRecord } from "../../loose-values.ts";
import { loneQuestion } from "../../sessions/new-message.ts";
import type { ModelAdapter } from "../model-adapter.ts";

/**
 * The probe starts no timer itself, so a time limit has to come in through `signal`.
 */
export const PROBE_TIMEOUT_MS = 60_000;

const QUESTION = "What is the weather in Paris? Use the tool.";

const weather = {
  name: "get_weather",
  description: "Get the current weather for a city.",
  inputSchema: {
    type: "object",
    properties: { city: { type: "string" } },
    required: ["city"],
  },
};

export interface ToolProbe {
  readonly native: boolean;
  /** For people. */
  readonly detail: string;
}

/** Asks a model for a tool call, to see whether it makes one the way its server offers. */
export async function probeToolCalling(
  adapter: ModelAdapter,
  { modelId, contextLength }: ModelInfo,
  signal: AbortSignal,
): Promise<ToolProbe> {
  let native = false;
  let failure: string | undefined;
  const reply = adapter.stream({
    model: modelId,
    system: [{ text: "You are testing tool calling. Always call the provided tool." }],
    messages: [loneQuestion(QUESTION)],
    tools: [weather],
    maxOutputTokens: 512,
    effort: null,
    contextLength,
    signal,
  });
  for await (const event of reply) {
    // Once true it stays true: a later call with malformed input doesn't undo a good one.
    if (event.type === "tool_call_end") native ||= isRecord(event.input);
    if (event.type === "finish") failure = event.error?.message;
  }
  // A good call counts even if the stream then finished with an error.
  if (native) return { native, detail: "The model returned a native tool call." };
  const detail = failure ?? "No native tool call; switched to prompted tool calling.";
  return { native, detail };
}
