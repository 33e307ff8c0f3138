/*
 * Turns streamed text into events for a model that writes its tool call between markers. Pieces go
 * to push in order, and end is called once the reply is over, to release or judge what is still
 * pending. The state only moves forward, from text to call to after, so one parser serves one
 * reply and yields at most one call. A body that can't be used is still sent as a call, under the
 * name INVALID_TOOL_CALL, with the error and the raw text as its input.
 */
import type { StopReason } from "@velmora/protocol/messages";
import { isRecord, rec, str } from "../../loose-values.ts";
import type { StreamEvent, ToolDefinition } from "../model-adapter.ts";
import { newCallId, parseJsonLoose } from "./tool-arguments.ts";
import { INVALID_TOOL_CALL, type ValidatorLookup } from "./tool-input-validator.ts";

export const CALL_OPEN = "<tool_call>";
export const CALL_CLOSE = "</tool_call>";

/**
 * Reads a model's text as it streams: what stands before the first call is answer, the call becomes
 * tool-call events, and the rest is dropped, since a model that goes on makes up the result.
 */
export class PromptedToolParser {
  readonly #tools: readonly ToolDefinition[];
  readonly #validatorFor: ValidatorLookup;
  #state: "text" | "call" | "after" = "text";
  /** The end of the text that may be the beginning of a marker. */
  #held = "";
  /** The call's body in pieces: joining them at each arrival would be quadratic. */
  #body: string[] = [];
  #callCount = 0;

  constructor(tools: readonly ToolDefinition[], validatorFor: ValidatorLookup) {
    this.#tools = tools;
    this.#validatorFor = validatorFor;
  }

  get callCount(): number {
    return this.#callCount;
  }

  push(piece: string): StreamEvent[] {
    if (this.#state === "text") return this.#pushText(piece);
    return this.#state === "call" ? this.#pushCall(piece) : [];
  }

  /** What is still pending when the reply ends for the given reason. */
  end(reason: StopReason): StreamEvent[] {
    // The state is closed first, so a later push or end yields nothing. Text held back as a
    // possible marker turns out to be plain text and is sent whatever the reason.
    const state = this.#state;
    this.#state = "after";
    if (state === "text") return textEvents(this.#held);
    if (state === "after" || reason === "error" || reason === "aborted") return [];
    const body = this.#body.join("");
    if (reason === "max_tokens") {
      return this.#invalidCall("The tool call was cut off by the output token limit.", body);
    }
    // The closing marker never came, but the reply ended without being cut off, so the body may be
    // complete and is read as it stands.
    return this.#call(body);
  }

  #pushText(piece: string): StreamEvent[] {
    const text = this.#held + piece;
    const open = text.indexOf(CALL_OPEN);
    // The end that could begin a marker is kept back: of "Hi <tool", "Hi " is sent and "<tool"
    // waits for the next piece.
    if (open < 0) {
      this.#held = markerStart(text, CALL_OPEN);
      return textEvents(text.slice(0, text.length - this.#held.length));
    }
    this.#state = "call";
    this.#held = "";
    return [
      ...textEvents(text.slice(0, open)),
      ...this.#pushCall(text.slice(open + CALL_OPEN.length)),
    ];
  }

  #pushCall(piece: string): StreamEvent[] {
    const fresh = this.#held + piece;
    const close = fresh.indexOf(CALL_CLOSE);
    // The piece goes in without the held text, which is already there from the piece before.
    this.#body.push(piece);
    if (close < 0) {
      this.#held = markerStart(fresh, CALL_CLOSE);
      return [];
    }
    this.#state = "after";
    const body = this.#body.join("");
    // The difference in lengths is where fresh begins in the body. After {"a":1}</to and ol_call>,
    // the body has 19 characters and fresh 12, with the marker at 0, so the cut falls at 7 and
    // leaves {"a":1}.
    return this.#call(body.slice(0, body.length - fresh.length + close));
  }

  #call(body: string): StreamEvent[] {
    const call = this.#read(body);
    return "error" in call
      ? this.#invalidCall(call.error, body)
      : this.#callEvents(call.name, call.input);
  }

  #read(body: string): { name: string; input: object } | { error: string } {
    const parsed = parseJsonLoose(withoutCodeFence(body));
    if (!parsed.ok) return { error: `The tool call is not valid JSON (${parsed.error}).` };
    const call = rec(parsed.value);
    const name = str(call.name);
    if (name === undefined) return { error: 'The tool call has no "name".' };

    // A null counts as absent here, so the next spelling is tried, and a call without any of them
    // gets an empty object.
    let input: unknown = call.arguments ?? call.parameters ?? call.input ?? {};
    // Arguments may also arrive as a string that itself holds JSON, which is then parsed a second
    // time.
    if (typeof input === "string") {
      const inner = parseJsonLoose(input);
      if (!inner.ok) return { error: `"arguments" is not valid JSON (${inner.error}).` };
      input = inner.value;
    }
    if (!isRecord(input)) return { error: '"arguments" must be a JSON object.' };

    const tool = this.#tools.find((each) => each.name === name);
    if (!tool) {
      const names = this.#tools.map((each) => each.name).join(", ") || "none";
      return { error: `Unknown tool "${name}". Available tools: ${names}.` };
    }
    // A tool for which the lookup gives no validator passes with its input unchecked.
    const problems = this.#validatorFor(tool)?.(input) ?? [];
    if (problems.length === 0) return { name, input };
    const told = problems.map(({ path, message }) => `${path || "/"} ${message}`).join("; ");
    return { error: `Invalid arguments for "${name}": ${told}.` };
  }

  #invalidCall(error: string, body: string): StreamEvent[] {
    return this.#callEvents(INVALID_TOOL_CALL, { error, raw: body.trim() });
  }

  #callEvents(name: string, input: object): StreamEvent[] {
    // Invalid calls pass through here too and are counted like the others.
    this.#callCount += 1;
    const id = newCallId();
    return [
      { type: "tool_call_start", id, name },
      { type: "tool_call_delta", id, json: JSON.stringify(input) },
      { type: "tool_call_end", id, input },
    ];
  }
}

function textEvents(delta: string): StreamEvent[] {
  return delta === "" ? [] : [{ type: "text", delta }];
}

/** The longest end of the text with which the marker begins. */
function markerStart(text: string, marker: string): string {
  // Starts one short of the full marker, since the callers have already searched for a whole one,
  // and goes down so that the longest match wins.
  for (let length = Math.min(text.length, marker.length - 1); length > 0; length -= 1) {
    if (text.endsWith(marker.slice(0, length))) return marker.slice(0, length);
  }
  return "";
}

function withoutCodeFence(body: string): string {
  // The opening fence goes with its optional json label and the space behind it; a closing fence
  // is removed even if no opening one was there.
  const text = body.trim().replace(/^```(?:json)?\s*/i, "");
  return text.endsWith("```") ? text.slice(0, -3).trimEnd() : text;
}
