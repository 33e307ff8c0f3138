import { isRecord, num, parseJson, rec, str } from "../../loose-values.ts";
import type { StreamEvent } from "../model-adapter.ts";
import { newCallId, parseToolInput } from "../tool-calls/tool-arguments.ts";

interface PendingToolCall {
  id: string;
  /** Empty until it is known. */
  name: string;
  args: string;
  /** Told to the reader: from then on id and name stay as they are. */
  started: boolean;
}

/**
 * Puts a reply's tool calls together from their fragments. Servers differ in which of index, id and
 * name a fragment carries, and none of them says when a call is complete, so all end with the reply.
 */
export class ToolCallMerger {
  readonly #calls = new Map<number, PendingToolCall>();

  get size(): number {
    return this.#calls.size;
  }

  /** Whether some call's arguments stop before their JSON ends. */
  get cutOff(): boolean {
    return this.#calls
      .values()
      .some(({ args }) => args.trim() !== "" && parseJson(args) === undefined);
  }

  add(fragment: unknown): StreamEvent[] {
    const { index, id: givenId, function: called } = rec(fragment);
    const { name: givenName, arguments: args } = rec(called);
    const id = givenId === "null" ? "" : (str(givenId) ?? "");
    const name = str(givenName) ?? "";
    const json = isRecord(args) ? JSON.stringify(args) : (str(args) ?? "");

    const call = this.#callAt(num(index) ?? this.#placeOf(id, name));
    if (!call.started) {
      if (id && this.#indexOf(id) === undefined) call.id = id;
      if (name) call.name = name;
    }
    call.args += json;
    if (call.started) return json ? [{ type: "tool_call_delta", id: call.id, json }] : [];
    return call.name ? start(call) : [];
  }

  /** Ends all calls and forgets them. */
  finish(): StreamEvent[] {
    const calls = [...this.#calls].sort(([a], [b]) => a - b).map(([, call]) => call);
    this.#calls.clear();
    return calls.flatMap((call) => [
      ...(call.started ? [] : start(call)),
      { type: "tool_call_end", id: call.id, input: parseToolInput(call.args) },
    ]);
  }

  #callAt(index: number): PendingToolCall {
    const known = this.#calls.get(index);
    if (known) return known;
    const call = { id: newCallId(), name: "", args: "", started: false };
    this.#calls.set(index, call);
    return call;
  }

  /** The index that a fragment without one belongs to. */
  #placeOf(id: string, name: string): number {
    const known = id ? this.#indexOf(id) : undefined;
    if (known !== undefined) return known;
    const latest = this.#calls.get(this.size - 1);
    const opensAnother = !latest || id !== "" || (name !== "" && latest.started);
    return opensAnother ? this.size : this.size - 1;
  }

  #indexOf(id: string): number | undefined {
    for (const [index, call] of this.#calls) if (call.id === id) return index;
    return undefined;
  }
}

function start(call: PendingToolCall): StreamEvent[] {
  call.started = true;
  const { id, name, args } = call;
  const started: StreamEvent = { type: "tool_call_start", id, name };
  return args ? [started, { type: "tool_call_delta", id, json: args }] : [started];
}
