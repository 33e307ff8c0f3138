/*
 * Keeps what must be known across the lines of a reply: the state of thinking tags in the text and
 * the ids of calls already given out. Lines have to be read in the order they arrive, and neither
 * state is reset, so each reply needs an instance of its own. Within a line, thinking comes before
 * text and text before calls.
 */
import type { StopReason, Usage } from "@velmora/protocol/messages";
import { arr, num, rec, str } from "../../loose-values.ts";
import type { ProviderInstance, StreamEvent } from "../model-adapter.ts";
import { classifyError } from "../provider-errors.ts";
import { ThinkingTags } from "../thinking-tags.ts";
import { newCallId, parseToolInput } from "../tool-calls/tool-arguments.ts";

type Loose = Readonly<Record<string, unknown>>;

/** Turns the lines of one streamed reply into events; the last line brings the `finish`. */
export class OllamaReply {
  readonly #instance: ProviderInstance;
  readonly #callIds = new Set<string>();
  readonly #tags = new ThinkingTags();

  constructor(instance: ProviderInstance) {
    this.#instance = instance;
  }

  read(chunk: Loose): StreamEvent[] {
    const failure = str(chunk.error) ?? str(rec(chunk.error).message);
    if (failure) {
      // A line with an error yields only this finish; its other fields are not read.
      const error = classifyError(this.#instance, undefined, "", failure);
      return [{ type: "finish", reason: "error", error }];
    }
    const message = rec(chunk.message);
    const thinking = str(message.thinking);
    const text = str(message.content);
    const events: StreamEvent[] = [];
    if (thinking) events.push({ type: "thinking", delta: thinking });
    if (text) events.push(...this.#tags.read(text));
    for (const call of arr(message.tool_calls)) events.push(...this.#wholeCall(rec(call)));
    if (chunk.done === true) {
      // What the tags still hold back has to come out before the finish.
      events.push(...this.#tags.end());
      events.push({ type: "usage", usage: usageFrom(chunk) });
      events.push({ type: "finish", reason: this.#stopReason(chunk.done_reason) });
    }
    return events;
  }

  #wholeCall(call: Loose): StreamEvent[] {
    const { name, arguments: args } = rec(call.function);
    const given = str(call.id);
    // A missing or repeated id is replaced, so two calls in one reply never share one the server
    // gave.
    const id = given && !this.#callIds.has(given) ? given : newCallId();
    this.#callIds.add(id);
    // Arguments may come as JSON text or as an object.
    const input = typeof args === "string" ? parseToolInput(args) : rec(args);
    return [
      { type: "tool_call_start", id, name: str(name) ?? "" },
      { type: "tool_call_delta", id, json: JSON.stringify(input) },
      { type: "tool_call_end", id, input },
    ];
  }

  #stopReason(doneReason: unknown): StopReason {
    // Calls come whole, so those that came can run also when the limit ended the reply.
    if (this.#callIds.size > 0) return "tool_use";
    return doneReason === "length" ? "max_tokens" : "end";
  }
}

/** Its durations are nanoseconds. */
function usageFrom(chunk: Loose): Usage {
  const prompt = num(chunk.prompt_eval_count) ?? 0;
  // Capped at the prompt, so `input` can't fall below zero: a prompt of 100 with 30 cached gives
  // 70 and a `cacheRead` of 30.
  const cached = Math.min(prompt, num(chunk.prompt_eval_cached_count) ?? 0);
  const output = num(chunk.eval_count) ?? 0;
  const total = num(chunk.total_duration);
  const writing = num(chunk.eval_duration);
  // 50 tokens written in 2e9 ns make 25 per second; a missing or zero duration leaves the speed
  // out, which also avoids dividing by zero.
  return {
    input: prompt - cached,
    output,
    ...(cached > 0 && { cacheRead: cached }),
    ...(total !== undefined && { durationMs: total / 1e6 }),
    ...(writing && { tokensPerSecond: (output / writing) * 1e9 }),
  };
}
