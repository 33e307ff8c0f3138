/*
 * Translates the model's raw stream events into the events that the app reads, and gathers tool
 * calls, token usage and the stop reason on the way. Events must go through `read` in order: a
 * block's start opens a call under its index, deltas append JSON text to it, and its stop parses
 * the text and closes it. The stop reason is worked out from what has been gathered when it is
 * asked for.
 */
import type { StopReason, Usage } from "@velmora/protocol/messages";
import { num, parseJson, rec, str } from "../loose-values.ts";
import type { StreamEvent } from "../providers/model-adapter.ts";
import { textDelta } from "../providers/text-delta.ts";
import { toolPrefix } from "./tool-bridge.ts";

type Loose = Readonly<Record<string, unknown>>;

/** One reply of the model, as the program passes on its stream. */
export class ClaudeCodeReply {
  /** The ids of the tools that the model called. */
  readonly calls = new Set<string>();
  /** Their names, as the program knows them. */
  readonly called = new Set<string>();
  usage: Usage = { input: 0, output: 0 };
  /** The kind of error that the program named. */
  failure = "";
  #stop = "";
  /**
   * Calls whose block hasn't ended, by block index, with the JSON text received so far.
   */
  readonly #open = new Map<number, { readonly id: string; input: string }>();

  read(event: Loose): StreamEvent[] {
    const index = num(event.index) ?? -1;
    switch (event.type) {
      case "message_start":
        this.#begin(rec(rec(event.message).usage));
        return [];
      case "content_block_start":
        return this.#start(index, rec(event.content_block));
      case "content_block_delta":
        return this.#add(index, rec(event.delta));
      case "content_block_stop": {
        const call = this.#open.get(index);
        if (!call) return [];
        this.#open.delete(index);
        // The pieces are parsed only here, as a part of the JSON needn't be valid by itself. If
        // parsing yields nothing, the call gets an empty input.
        return [{ type: "tool_call_end", id: call.id, input: parseJson(call.input) ?? {} }];
      }
      case "message_delta":
        // A delta that names no reason leaves the earlier one in place.
        this.#stop = str(rec(event.delta).stop_reason) || this.#stop;
        this.#count(rec(event.usage));
        return [];
      default:
        return [];
    }
  }

  /** Why the reply ended, once it has. */
  get stopReason(): StopReason {
    // This comes before the calls: a reply cut off after calling a tool reports `max_tokens`,
    // although `calls` isn't empty.
    if (this.#stop === "max_tokens") return "max_tokens";
    if (this.calls.size > 0) return "tool_use";
    return this.#stop === "refusal" ? "refusal" : "end";
  }

  #begin(usage: Loose): void {
    this.usage = {
      input: num(usage.input_tokens) ?? 0,
      output: 0,
      cacheRead: num(usage.cache_read_input_tokens) ?? 0,
      cacheWrite: num(usage.cache_creation_input_tokens) ?? 0,
    };
    // Blocks left open by an earlier message would otherwise receive this one's deltas, since
    // indexes repeat. `calls` and `called` are kept.
    this.#open.clear();
    this.#stop = "";
  }

  #count(usage: Loose): void {
    const reasoning = num(rec(usage.output_tokens_details).thinking_tokens);
    // `||` keeps the earlier input count when the new one is 0 or absent, while `??` lets an
    // output of 0 stand. After a start with input 12, a delta with input 0 and output 5 gives 12
    // and 5.
    this.usage = {
      ...this.usage,
      input: num(usage.input_tokens) || this.usage.input,
      output: num(usage.output_tokens) ?? this.usage.output,
      ...(reasoning && { reasoning }),
    };
  }

  #start(index: number, block: Loose): StreamEvent[] {
    if (block.type === "text") return textDelta("text", block.text);
    if (block.type !== "tool_use") return [];
    const id = str(block.id) ?? "";
    const name = str(block.name) ?? "";
    this.#open.set(index, { id, input: "" });
    this.calls.add(id);
    this.called.add(name);
    // The app knows its tools without the prefix that the bridge gives them; `called` keeps the
    // full name, for comparison with the tools lent.
    const ownName = name.startsWith(toolPrefix) ? name.slice(toolPrefix.length) : name;
    return [{ type: "tool_call_start", id, name: ownName }];
  }

  #add(index: number, part: Loose): StreamEvent[] {
    switch (part.type) {
      case "text_delta":
        return textDelta("text", part.text);
      case "thinking_delta":
        return textDelta("thinking", part.thinking);
      case "input_json_delta": {
        const json = str(part.partial_json);
        const call = this.#open.get(index);
        // Without an open call at this index there is no id to report the piece under.
        if (!call || !json) return [];
        call.input += json;
        return [{ type: "tool_call_delta", id: call.id, json }];
      }
      default:
        return [];
    }
  }
}
