import type { StopReason, Usage } from "@velmora/protocol/messages";
import { arr, isRecord, num, parseJson, rec, str } from "../../loose-values.ts";
import type { ProviderInstance, StreamEvent } from "../model-adapter.ts";
import { classifyError, firstOf, wholeBodyError } from "../provider-errors.ts";
import { ThinkingTags } from "../thinking-tags.ts";
import { applyTimings, mapUsage } from "./chat-completions-usage.ts";
import { detailText, ReasoningDetails } from "./reasoning-details.ts";
import { ToolCallMerger } from "./tool-call-merger.ts";

/** Turns the chunks of one streamed reply into events. */
export class ChatCompletionsReply {
  readonly #instance: ProviderInstance;
  readonly #calls = new ToolCallMerger();
  readonly #details = new ReasoningDetails();
  readonly #tags = new ThinkingTags();
  /** What the service wants back with each call, in their order. */
  readonly #callExtras: unknown[] = [];
  #usage: Usage | undefined;
  #timings: Readonly<Record<string, unknown>> | undefined;
  #finishReason: string | undefined;

  constructor(instance: ProviderInstance) {
    this.#instance = instance;
  }

  /** An error that the chunk tells of comes as a `finish`. */
  read(chunk: Readonly<Record<string, unknown>>): StreamEvent[] {
    // Some servers send the member with every chunk.
    if (chunk.error !== undefined && chunk.error !== null) return [this.#failure(chunk.error)];
    if (isRecord(chunk.usage)) this.#usage = mapUsage(chunk.usage);
    if (isRecord(chunk.timings)) this.#timings = chunk.timings;
    const choice = rec(arr(chunk.choices)[0]);
    this.#finishReason = str(choice.finish_reason) ?? this.#finishReason;
    return this.#readDelta(rec(choice.delta));
  }

  /** An answer in one piece, from a server that doesn't stream or refuses with a good status. */
  readWhole(body: string): StreamEvent[] {
    const answer = rec(firstOf(parseJson(body)));
    const choice = rec(arr(answer.choices)[0]);
    if (!isRecord(choice.message)) {
      return [{ type: "finish", reason: "error", error: wholeBodyError(this.#instance, body) }];
    }
    return this.read({ ...answer, choices: [{ ...choice, delta: choice.message }] });
  }

  /** The closing events; none when the stream broke off before the reply was complete. */
  end(): StreamEvent[] {
    const held = this.#tags.end();
    const counted = this.#usage ?? this.#timings;
    // Half a call must not run: its repaired arguments could write half a file.
    if (this.#finishReason === undefined && (!counted || this.#calls.cutOff)) return held;
    if (this.#finishReason === "error") return [...held, this.#failure(STOPPED)];
    const sawTool = this.#calls.size > 0;
    const events = [...held, ...this.#calls.finish()];
    if (this.#callExtras.length > 0) {
      events.push({ type: "thinking_replay", data: { callExtras: this.#callExtras } });
    }
    const details = this.#details.inOrder();
    if (details.length > 0) events.push({ type: "thinking_replay", data: details });
    const usage = this.#timings ? applyTimings(this.#usage, this.#timings) : this.#usage;
    if (usage) events.push({ type: "usage", usage });
    events.push({ type: "finish", reason: mapFinishReason(this.#finishReason, sawTool) });
    return events;
  }

  #readDelta(delta: Readonly<Record<string, unknown>>): StreamEvent[] {
    const events: StreamEvent[] = [];
    const thinking = str(delta.reasoning_content) || str(delta.reasoning);
    if (thinking) events.push({ type: "thinking", delta: thinking });
    for (const detail of arr(delta.reasoning_details)) {
      this.#details.add(detail);
      const text = detailText(detail);
      if (text && !thinking) events.push({ type: "thinking", delta: text });
    }
    const text = str(delta.content);
    if (text) events.push(...this.#tags.read(text));
    for (const fragment of arr(delta.tool_calls)) {
      events.push(...this.#calls.add(fragment));
      const { extra_content: extra } = rec(fragment);
      if (isRecord(extra)) this.#callExtras[this.#calls.size - 1] = extra;
    }
    return events;
  }

  #failure(error: unknown): StreamEvent {
    const { type, code, message } = rec(error);
    const status = num(code);
    const isHttpStatus = status !== undefined && status >= 400 && status <= 599;
    return {
      type: "finish",
      reason: "error",
      error: classifyError(
        this.#instance,
        isHttpStatus ? status : undefined,
        str(type) ?? str(code) ?? "",
        str(message) ?? str(error) ?? "stream error",
      ),
    };
  }
}

const STOPPED = { type: "error", message: "the server stopped the reply with an error" };

function mapFinishReason(reason: string | undefined, sawTool: boolean): StopReason {
  if (reason === "length") return "max_tokens";
  if (reason === "content_filter") return "refusal";
  const calls = sawTool || reason === "tool_calls" || reason === "function_call";
  return calls ? "tool_use" : "end";
}
