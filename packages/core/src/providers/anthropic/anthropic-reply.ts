/*
 * Follows one streamed reply and answers each event of the service with zero or more of ours.
 * Blocks are opened, extended and closed by their index, so what belongs to one doesn't mix with
 * another. Usage and the stop reason gather along the way and go out when the message stops.
 * Nothing resets them, so each reply needs an instance of its own.
 */
import type { StopReason, Usage } from "@velmora/protocol/messages";
import { num, rec, str } from "../../loose-values.ts";
import type { ProviderInstance, StreamEvent } from "../model-adapter.ts";
import { classifyError } from "../provider-errors.ts";
import { textDelta } from "../text-delta.ts";
import { newCallId, parseToolInput } from "../tool-calls/tool-arguments.ts";

type Loose = Readonly<Record<string, unknown>>;

/**
 * Type and id are fixed when the block opens; input and signature grow with its deltas.
 */
interface OpenBlock {
  readonly type: string | undefined;
  readonly id: string;
  input: string;
  signature: string;
}

/** Turns the events of one streamed reply into ours. */
export class AnthropicReply {
  readonly #instance: ProviderInstance;
  readonly #blocks = new Map<number, OpenBlock>();
  #usage: Usage = { input: 0, output: 0 };
  #stopReason: string | undefined;

  constructor(instance: ProviderInstance) {
    this.#instance = instance;
  }

  read(kind: string, data: Loose): StreamEvent[] {
    // Events about the whole message need no index. For a delta or stop that lacks one, -1 finds
    // no block unless one was opened without an index too.
    const index = num(data.index) ?? -1;
    switch (kind) {
      case "message_start":
        this.#usage = mergeUsage(this.#usage, rec(rec(data.message).usage));
        return [];
      case "content_block_start":
        return this.#open(index, rec(data.content_block));
      case "content_block_delta":
        return this.#add(this.#blocks.get(index), rec(data.delta));
      case "content_block_stop":
        return this.#close(index);
      case "message_delta":
        // A later delta without a reason must not erase the one already known.
        this.#stopReason = str(rec(data.delta).stop_reason) ?? this.#stopReason;
        this.#usage = mergeUsage(this.#usage, rec(data.usage));
        return [];
      case "message_stop":
        // Usage goes first, so the counts are out before the event that ends the reply.
        return [
          { type: "usage", usage: this.#usage },
          { type: "finish", reason: mapStopReason(this.#stopReason) },
        ];
      case "error":
        return [this.#failure(rec(data.error))];
      default:
        return [];
    }
  }

  #open(index: number, block: Loose): StreamEvent[] {
    const type = str(block.type);
    // An empty id is replaced too, hence || and not ??. The id is stored with the block because
    // the start, the deltas and the end of a call must all carry the same one.
    const id = str(block.id) || newCallId();
    this.#blocks.set(index, { type, id, input: "", signature: str(block.signature) ?? "" });
    switch (type) {
      case "tool_use":
        return [{ type: "tool_call_start", id, name: str(block.name) ?? "" }];
      case "redacted_thinking":
        // This data is complete at the start, so it goes out at once, and closing the block adds
        // nothing.
        return [{ type: "thinking_replay", data: str(block.data) ?? "", redacted: true }];
      case "text":
      case "thinking":
        // The opening event may already hold some text, which would otherwise be lost.
        return textDelta(type, block[type]);
      default:
        return [];
    }
  }

  #add(block: OpenBlock | undefined, part: Loose): StreamEvent[] {
    switch (part.type) {
      case "text_delta":
        return textDelta("text", part.text);
      case "thinking_delta":
        return textDelta("thinking", part.thinking);
      case "signature_delta":
        // Nothing is emitted yet, since a signature is of use only when whole; #close hands it
        // out.
        if (block) block.signature += str(part.signature) ?? "";
        return [];
      case "input_json_delta": {
        const json = str(part.partial_json);
        // Input for an unknown block, or for one that isn't a tool_use, is ignored, as no call was
        // started for it.
        if (!json || block?.type !== "tool_use") return [];
        block.input += json;
        return [{ type: "tool_call_delta", id: block.id, json }];
      }
      default:
        return [];
    }
  }

  #close(index: number): StreamEvent[] {
    const block = this.#blocks.get(index);
    // Forgetting the block means that a repeated stop yields nothing.
    this.#blocks.delete(index);
    if (block?.type === "tool_use") {
      // The input can be parsed only now: pieces such as {"a": and 1} aren't valid JSON on their
      // own.
      return [{ type: "tool_call_end", id: block.id, input: parseToolInput(block.input) }];
    }
    // Unsigned thinking gets no replay event, because assistantBlock couldn't send it back without
    // a signature.
    const isSigned = block?.type === "thinking" && block.signature !== "";
    return isSigned ? [{ type: "thinking_replay", data: block.signature }] : [];
  }

  #failure({ type, message }: Loose): StreamEvent {
    const kind = str(type) ?? "";
    // If the service gives no message, its error type serves as the text.
    const error = classifyError(this.#instance, undefined, kind, str(message) ?? kind);
    return { type: "finish", reason: "error", error };
  }
}

/** Each event tells the counts up to it, so the last one holds. */
function mergeUsage(known: Usage, told: Loose): Usage {
  // If the start told input 25 and output 1, and a later event only output 15, the result is 25
  // and 15: the counts are replaced, not added. A cache count that was never told stays absent and
  // isn't shown as 0.
  const cacheRead = num(told.cache_read_input_tokens) ?? known.cacheRead;
  const cacheWrite = num(told.cache_creation_input_tokens) ?? known.cacheWrite;
  return {
    input: num(told.input_tokens) ?? known.input,
    output: num(told.output_tokens) ?? known.output,
    ...(cacheRead !== undefined && { cacheRead }),
    ...(cacheWrite !== undefined && { cacheWrite }),
  };
}

/**
 * A missing or unfamiliar reason ends as "end", so a new one from the service doesn't fail the
 * reply.
 */
function mapStopReason(reason: string | undefined): StopReason {
  switch (reason) {
    case "tool_use":
    case "refusal":
      return reason;
    case "max_tokens":
    case "model_context_window_exceeded":
      return "max_tokens";
    case "stop_sequence":
      return "stop";
    default:
      return "end";
  }
}
