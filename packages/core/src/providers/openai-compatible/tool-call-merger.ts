import { isRecord, num, parseJson, rec, str } from "../../loose-values.ts";
import type { StreamEvent } from "../model-adapter.ts";
import { newCallId, parseToolInput } from "../tool-calls/tool-arguments.ts";

/** More than any file that a model writes. */
const MOST_CHARS = 4_000_000;

interface PendingToolCall {
  id: string;
  /** By the server; empty as long as it named none. */
  givenId: string;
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
  /** Where the later calls went that came at another's index. */
  readonly #moved = new Map<number, number>();
  #chars = 0;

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
    this.#chars += json.length;
    if (this.#chars > MOST_CHARS) throw new Error("The model doesn’t stop writing its call.");

    const place = num(index);
    const call = this.#callAt(
      place === undefined ? this.#placeOf(id, name) : this.#ownPlace(place, id, name),
    );
    if (!call.started) {
      if (id && this.#indexOf(id) === undefined) {
        call.id = id;
        call.givenId = id;
      }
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
    this.#moved.clear();
    return calls.flatMap((call) => [
      ...(call.started ? [] : start(call)),
      { type: "tool_call_end", id: call.id, input: parseToolInput(call.args) },
    ]);
  }

  #callAt(index: number): PendingToolCall {
    const known = this.#calls.get(index);
    if (known) return known;
    const call = { id: newCallId(), givenId: "", name: "", args: "", started: false };
    this.#calls.set(index, call);
    return call;
  }

  /** Some servers give all calls the same index: there a new id with a name opens another. */
  #ownPlace(index: number, id: string, name: string): number {
    const place = this.#moved.get(index) ?? index;
    const call = this.#calls.get(place);
    const isAnother = call?.started && id && name && call.givenId && id !== call.givenId;
    if (!isAnother) return place;
    const free = Math.max(...this.#calls.keys()) + 1;
    this.#moved.set(index, free);
    return free;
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
