import type { StopReason, Usage } from "@velmora/protocol/messages";
import { isRecord, num, rec, str } from "../../loose-values.ts";
import type { ProviderInstance, StreamEvent } from "../model-adapter.ts";
import { classifyError } from "../provider-errors.ts";
import { textDelta } from "../text-delta.ts";
import { newCallId, parseToolInput } from "../tool-calls/tool-arguments.ts";

type Loose = Readonly<Record<string, unknown>>;

interface FunctionCall {
  readonly callId: string;
  args: string;
  ended: boolean;
}

/** Turns the events of one streamed response into ours. */
export class ResponsesReply {
  readonly #instance: ProviderInstance;
  /** By the id of their output item. */
  readonly #calls = new Map<string, FunctionCall>();
  #summaryParts = 0;
  #refused = false;

  constructor(instance: ProviderInstance) {
    this.#instance = instance;
  }

  read(kind: string, data: Loose): StreamEvent[] {
    const item = rec(data.item);
    switch (kind) {
      case "response.output_item.added":
        if (item.type === "reasoning") this.#summaryParts = 0;
        // Where the next message begins, and what it is to its reader: a remark or the answer.
        if (item.type === "message" && str(item.phase)) {
          return [{ type: "thinking_replay", data: { phase: item.phase } }];
        }
        return item.type === "function_call" ? this.#start(item) : [];
      case "response.function_call_arguments.delta":
        return this.#addArguments(data);
      case "response.function_call_arguments.done": {
        const call = this.#calls.get(str(data.item_id) ?? "");
        if (call) call.args = str(data.arguments) ?? call.args;
        return [];
      }
      case "response.output_item.done":
        if (item.type === "reasoning") return [{ type: "thinking_replay", data: item }];
        return item.type === "function_call" ? this.#end(item) : [];
      case "response.refusal.delta":
        this.#refused = true;
        return textDelta("text", data.delta);
      case "response.output_text.delta":
        return textDelta("text", data.delta);
      case "response.reasoning_summary_text.delta":
        return textDelta("thinking", data.delta);
      case "response.reasoning_summary_part.added":
        return this.#summaryParts++ > 0 ? textDelta("thinking", "\n\n") : [];
      case "response.completed":
      case "response.incomplete":
        return this.#finish(kind === "response.incomplete", rec(data.response));
      case "response.failed":
      case "error":
        return [this.#failure(data)];
      default:
        return [];
    }
  }

  #start(item: Loose): StreamEvent[] {
    const callId = str(item.call_id) || newCallId();
    this.#calls.set(str(item.id) ?? callId, { callId, args: "", ended: false });
    return [{ type: "tool_call_start", id: callId, name: str(item.name) ?? "" }];
  }

  #addArguments({ item_id, delta: piece }: Loose): StreamEvent[] {
    const call = this.#calls.get(str(item_id) ?? "");
    const json = str(piece);
    if (!call || !json) return [];
    call.args += json;
    return [{ type: "tool_call_delta", id: call.callId, json }];
  }

  #end(item: Loose): StreamEvent[] {
    const started = this.#find(item) ? [] : this.#start(item);
    const call = this.#find(item);
    if (!call || call.ended) return [];
    call.ended = true;
    const input = parseToolInput(str(item.arguments) ?? call.args);
    return [...started, { type: "tool_call_end", id: call.callId, input }];
  }

  /** Some services give an item another id with each event. */
  #find({ id, call_id }: Loose): FunctionCall | undefined {
    const byId = this.#calls.get(str(id) ?? "");
    return byId ?? this.#calls.values().find(({ callId }) => callId === call_id);
  }

  #finish(isIncomplete: boolean, { usage, incomplete_details }: Loose): StreamEvent[] {
    const filtered = isIncomplete && rec(incomplete_details).reason === "content_filter";
    const reason = (): StopReason => {
      if (isIncomplete) return filtered ? "refusal" : "max_tokens";
      if (this.#refused) return "refusal";
      return this.#calls.size > 0 ? "tool_use" : "end";
    };
    const finish: StreamEvent = { type: "finish", reason: reason() };
    return isRecord(usage) ? [{ type: "usage", usage: usageOf(usage) }, finish] : [finish];
  }

  #failure(data: Loose): StreamEvent {
    const told = rec(data.response).error ?? data.error;
    const error = rec(told);
    const status =
      num(error.status) ?? num(error.status_code) ?? num(data.status) ?? num(data.status_code);
    const kind = str(error.code) ?? str(error.type) ?? str(data.code) ?? "error";
    const message = str(error.message) ?? str(told) ?? str(data.message) ?? "response failed";
    return {
      type: "finish",
      reason: "error",
      error: classifyError(this.#instance, status, kind, message),
    };
  }
}

function usageOf(usage: Loose): Usage {
  const { cached_tokens, cache_write_tokens } = rec(usage.input_tokens_details);
  const cached = num(cached_tokens) ?? 0;
  const written = num(cache_write_tokens) ?? 0;
  const reasoning = num(rec(usage.output_tokens_details).reasoning_tokens);
  return {
    input: Math.max(0, (num(usage.input_tokens) ?? 0) - cached - written),
    output: num(usage.output_tokens) ?? 0,
    ...(cached > 0 && { cacheRead: cached }),
    ...(written > 0 && { cacheWrite: written }),
    ...(reasoning && { reasoning }),
  };
}
