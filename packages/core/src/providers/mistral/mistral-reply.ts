/*
 * Reads the parsed chunks of one streamed reply and gives back events for thinking, text, tool
 * calls and the finish. Call read for each chunk in order, then end once: usage, finish reason,
 * signature and tool call pieces build up in between, and end settles them into the closing
 * events. The outline is told of every delta and of the events made from it, so that it can
 * describe a troubled reply in the log.
 */
import type { StopReason, Usage } from "@velmora/protocol/messages";
import { arr, isRecord, num, rec, str } from "../../loose-values.ts";
import type { ProviderInstance, StreamEvent } from "../model-adapter.ts";
import { mapUsage } from "../openai-compatible/chat-completions-usage.ts";
import { ToolCallMerger } from "../openai-compatible/tool-call-merger.ts";
import { classifyError } from "../provider-errors.ts";
import { redact } from "../redact.ts";
import { deltaReasoning, isThinkingChunk, thinkingTexts } from "./delta-reasoning.ts";
import { mistralErrorMessage } from "./mistral-errors.ts";
import { type ReplyOutline, usageNote } from "./reply-outline.ts";

type Loose = Readonly<Record<string, unknown>>;

/** Turns the chunks of one streamed reply into events. */
export class MistralReply {
  readonly #instance: ProviderInstance;
  readonly #outline: ReplyOutline;
  readonly #maxTokens: number;
  readonly #calls = new ToolCallMerger();
  /** Of the thinking that came last, until something else follows it. */
  #signature: string | undefined;
  /**
   * Each later usage record replaces the one before; they are not added up.
   */
  #usage: Usage | undefined;
  #finishReason: string | undefined;

  constructor(instance: ProviderInstance, outline: ReplyOutline, maxTokens: number) {
    this.#instance = instance;
    this.#outline = outline;
    this.#maxTokens = maxTokens;
  }

  /** An error that the chunk tells of comes as a `finish`. */
  read(chunk: Loose): StreamEvent[] {
    const { object, error = null, usage } = chunk;
    // Both forms of error are caught: a chunk whose object is "error", and one with an error field
    // that is not null. A null error field is harmless.
    if (object === "error" || error !== null) return [this.#failure(chunk)];
    if (isRecord(usage)) this.#usage = mapUsage(usage, cachedTokens(usage));
    const choice = rec(arr(chunk.choices)[0]);
    // A chunk without a finish reason, such as one that only brings usage, must not erase a reason
    // that came earlier.
    this.#finishReason = str(choice.finish_reason) ?? this.#finishReason;
    const delta = rec(choice.delta);
    this.#outline.received(delta);
    // The generator can be run only once and changes the signature and the calls as it goes, so
    // its events are collected before they are both counted and returned.
    const events = [...this.#readDelta(delta)];
    for (const event of events) this.#outline.yielded(event);
    return events;
  }

  /** The closing events; none when the stream broke off before the reply was complete. */
  end(): StreamEvent[] {
    const reason = this.#finishReason;
    const usage = this.#usage;
    // Either sign is enough to treat the reply as complete. With neither, no finish event is made
    // here.
    if (reason === undefined && !usage) {
      this.#outline.log("the stream ended with no finish reason and no usage");
      return [];
    }
    if (reason === "error") {
      this.#outline.log("finish_reason error", usageNote(usage));
      const message = "Mistral stopped the reply with an error";
      const error = classifyError(this.#instance, undefined, "error", message);
      return [{ type: "finish", reason: "error", error }];
    }

    const saysLimit = reason === "length" || reason === "model_length";
    // Catches a limit that the finish reason doesn't admit: with maxTokens 4096, a usage of 4096
    // output tokens and the reason "stop", the reply still counts as cut off. Missing usage counts
    // as 0.
    const reachedLimit = (usage?.output ?? 0) >= this.#maxTokens;
    const cutOff = !saysLimit && (reachedLimit || this.#calls.cutOff);
    // Thinking alone doesn't count as something to show.
    const isEmpty = !this.#outline.showedText && this.#calls.size === 0;
    if (isEmpty || cutOff || saysLimit || reason === undefined) {
      const cut = cutOff ? ", but the output limit was reached: cut off" : "";
      const empty = isEmpty ? ", nothing to show" : "";
      this.#outline.log(`finish_reason ${reason ?? "none"}${cut}${empty}`, usageNote(usage));
    }
    const stopReason = this.#stopReason(saysLimit || cutOff);
    // The signature is released first, for a reply that ends in thinking, then the tool calls, and
    // the finish comes last.
    return [
      ...this.#closeThinking(),
      ...this.#calls.finish(),
      ...(usage ? [{ type: "usage", usage } as const] : []),
      { type: "finish", reason: stopReason },
    ];
  }

  *#readDelta(delta: Loose): Iterable<StreamEvent> {
    for (const text of deltaReasoning(delta)) yield { type: "thinking", delta: text };
    const { content, tool_calls } = delta;
    for (const chunk of typeof content === "string" ? [content] : arr(content)) {
      const { type, text, signature } = rec(chunk);
      if (isThinkingChunk(rec(chunk))) {
        for (const thought of thinkingTexts(rec(chunk))) yield { type: "thinking", delta: thought };
        // The signature is held back instead of sent at once, as more thinking may follow. A chunk
        // without one leaves the earlier one in place.
        this.#signature = str(signature) ?? this.#signature;
        continue;
      }
      const said = str(chunk) ?? (type === "text" ? str(text) : undefined);
      // Empty text is skipped before the thinking is closed; otherwise an empty string between two
      // thinking chunks would release the signature too early.
      if (!said) continue;
      yield* this.#closeThinking();
      yield { type: "text", delta: said };
    }
    for (const fragment of arr(tool_calls)) {
      yield* this.#closeThinking();
      yield* this.#calls.add(fragment);
    }
  }

  /** Directly behind the thinking: a signature that comes later can't be told to belong to it. */
  #closeThinking(): StreamEvent[] {
    const signature = this.#signature;
    // Cleared on release, so that a signature goes out only once even though this runs before
    // every text and call fragment.
    this.#signature = undefined;
    return signature === undefined ? [] : [{ type: "thinking_replay", data: { signature } }];
  }

  #stopReason(isCut: boolean): StopReason {
    if (isCut) return "max_tokens";
    return this.#calls.size > 0 || this.#finishReason === "tool_calls" ? "tool_use" : "end";
  }

  #failure(chunk: Loose): StreamEvent {
    const told = isRecord(chunk.error) ? chunk.error : chunk;
    const message =
      str(told.message) || mistralErrorMessage(JSON.stringify(told)) || "stream error";
    const code = num(told.code) ?? num(told.raw_status_code);
    const kind = str(told.type) ?? "";
    // Redaction comes before the cut, since a key chopped off at 500 characters might no longer be
    // recognised.
    const detail = redact(message, this.#instance).slice(0, 500);
    this.#outline.log("error in the stream", `error=${code ?? "-"} ${kind}: ${detail}`);
    // The code may be something other than an HTTP status. 429 is passed on as the status, while
    // 1000 lies outside 400 to 599 and leaves it undefined.
    const isHttpStatus = code !== undefined && code >= 400 && code <= 599;
    const status = isHttpStatus ? code : undefined;
    const error = classifyError(this.#instance, status, kind, message);
    return { type: "finish", reason: "error", error };
  }
}

/**
 * The count is looked for under three spellings, the first and third differing only in "tokens"
 * and "token". A reported 0 is a valid answer and ends the search.
 */
function cachedTokens(usage: Loose): number {
  return (
    num(rec(usage.prompt_tokens_details).cached_tokens) ??
    num(usage.num_cached_tokens) ??
    num(rec(usage.prompt_token_details).cached_tokens) ??
    0
  );
}
