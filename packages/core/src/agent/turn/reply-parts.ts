import type { RunEvent } from "@velmora/protocol/domain";
import type { Message, Part, TextPart, ThinkingPart } from "@velmora/protocol/messages";
import type { StreamEvent } from "../../providers/model-adapter.ts";
import { newCallId } from "../../providers/tool-calls/tool-arguments.ts";

/** The events that add to what a reply says. */
export type ContentEvent = Exclude<StreamEvent, { readonly type: "phase" | "usage" | "finish" }>;

/**
 * The parts of a reply while it streams. `list` is one array for the reply's whole life, so that
 * whoever holds it sees every change; events and the store get copies.
 */
export class ReplyParts {
  readonly list: Part[] = [];
  /** Where the part of each call stands, by the id that the model's server gave it last. */
  readonly #calls = new Map<string, number>();
  readonly #messageId: string;
  readonly #provider: string;
  readonly #emit: (event: RunEvent) => void;
  readonly #history: readonly Pick<Message, "parts">[];

  /** @param history the messages that the reply answers */
  constructor(
    messageId: string,
    provider: string,
    history: readonly Pick<Message, "parts">[],
    emit: (event: RunEvent) => void,
  ) {
    this.#messageId = messageId;
    this.#provider = provider;
    this.#history = history;
    this.#emit = emit;
  }

  copy(): Part[] {
    return this.list.map((part) => ({ ...part }));
  }

  clear(): void {
    this.list.length = 0;
    this.#calls.clear();
  }

  /** Takes in what the model sent, and tells whether the parts changed by it. */
  add(event: ContentEvent): boolean {
    switch (event.type) {
      case "text":
      case "thinking":
        this.#appendText(event.type, event.delta);
        return true;
      case "text_snapshot":
        return this.#setText(event.text);
      case "thinking_replay":
        this.#addReplay(event.data, event.redacted);
        return true;
      case "tool_call_start":
        this.#calls.set(event.id, this.list.length);
        this.#open({
          type: "tool_call",
          id: this.#isTaken(event.id) ? newCallId() : event.id,
          name: event.name,
          input: {},
        });
        return true;
      case "tool_call_delta":
        this.#announceInput(event.id, event.json);
        return false;
      case "tool_call_end":
        return this.#endCall(event.id, event.input);
    }
  }

  replace(index: number, part: Part): void {
    this.list[index] = part;
    this.#announce(index, part);
  }

  #appendText(kind: "text" | "thinking", delta: string): void {
    const last = this.list.at(-1);
    const open = kind === "text" ? openText(last) : openThinking(last);
    const part =
      open ?? this.#open(kind === "text" ? { type: "text", text: "" } : this.#emptyThinking());
    part.text += delta;
    const index = this.list.length - 1;
    this.#emit({ type: "delta", messageId: this.#messageId, index, kind, text: delta });
  }

  #setText(text: string): boolean {
    const index = this.list.findIndex((part) => part.type === "text");
    if (index === -1 && text === "") return false;
    this.replace(index === -1 ? this.list.length : index, { type: "text", text });
    return true;
  }

  #addReplay(replay: unknown, redacted = false): void {
    const data = redacted ? { replay, redacted } : { replay };
    const open = openThinking(this.list.at(-1));
    if (open) Object.assign(open, data);
    else this.#open({ ...this.#emptyThinking(), ...data });
  }

  /** Some servers number the calls of each reply anew, and others refuse ids that occur twice. */
  #isTaken(callId: string): boolean {
    return [...this.#history, { parts: this.list }].some(({ parts }) =>
      parts.some((part) => part.type === "tool_call" && part.id === callId),
    );
  }

  #announceInput(callId: string, json: string): void {
    const index = this.#calls.get(callId);
    if (index === undefined) return;
    const kind = "tool_input";
    this.#emit({ type: "delta", messageId: this.#messageId, index, kind, text: json });
  }

  #endCall(callId: string, input: unknown): boolean {
    const index = this.#calls.get(callId);
    const part = index === undefined ? undefined : this.list[index];
    if (index === undefined || part?.type !== "tool_call") return false;
    this.replace(index, { ...part, input });
    return true;
  }

  #emptyThinking(): ThinkingPart {
    return { type: "thinking", text: "", provider: this.#provider };
  }

  #open<Opened extends Part>(part: Opened): Opened {
    this.list.push(part);
    this.#announce(this.list.length - 1, part);
    return part;
  }

  #announce(index: number, part: Part): void {
    this.#emit({ type: "part", messageId: this.#messageId, index, part: { ...part } });
  }
}

const openText = (part: Part | undefined): TextPart | undefined =>
  part?.type === "text" ? part : undefined;

/**
 * The part, if more thinking belongs to it. Replay data closes a part: it vouches for exactly the
 * thinking before it, and providers refuse a history in which the two no longer match.
 */
function openThinking(part: Part | undefined): ThinkingPart | undefined {
  return part?.type === "thinking" && part.replay === undefined ? part : undefined;
}

/** Whether a reply says or does anything; thinking alone is neither. */
export function hasOutput(parts: readonly Part[]): boolean {
  return parts.some(
    (part) => part.type === "tool_call" || (part.type === "text" && part.text.trim() !== ""),
  );
}
