/*
 * Gathers counts and kinds while a reply streams, and writes them as a single log line on request.
 * One side counts the raw deltas as they arrive, the other the events made from them, so a line
 * shows where content got lost in between. The count of visible text also tells MistralReply
 * whether a reply was empty.
 */
import type { Usage } from "@velmora/protocol/messages";
import { arr, rec, str } from "../../loose-values.ts";
import type { AdapterDeps, ProviderInstance, StreamEvent } from "../model-adapter.ts";

type Loose = Readonly<Record<string, unknown>>;

/**
 * What was asked and of what kinds the answer was, for one line in the log when a reply is in
 * trouble. It holds nothing of the conversation itself.
 */
export class ReplyOutline {
  readonly #instance: ProviderInstance;
  readonly #body: Loose;
  readonly #log: AdapterDeps["log"];
  #events = 0;
  /**
   * Sets keep each name once, in order of first appearance, so the line stays short however many
   * chunks arrive.
   */
  readonly #fields = new Set<string>();
  readonly #chunks = new Set<string>();
  #text = 0;
  #thinking = 0;
  #callPieces = 0;
  #nullIds = 0;

  constructor(instance: ProviderInstance, body: Loose, log: AdapterDeps["log"]) {
    this.#instance = instance;
    this.#body = body;
    this.#log = log;
  }

  get showedText(): boolean {
    return this.#text > 0;
  }

  received(delta: Loose): void {
    this.#events += 1;
    for (const field of Object.keys(delta)) this.#fields.add(field);
    const { content } = delta;
    const chunks = typeof content === "string" ? [content] : arr(content);
    for (const chunk of chunks) this.#chunks.add(kindOf(chunk));
    for (const piece of arr(delta.tool_calls)) {
      const { id } = rec(piece);
      this.#callPieces += 1;
      // Counts an id that is null as well as one that is the word "null" in a string; a missing id
      // is not counted.
      if (id === null || id === "null") this.#nullIds += 1;
    }
  }

  yielded(event: StreamEvent): void {
    // Lengths are in UTF-16 units, not tokens, so they can't be compared directly with the usage
    // figures.
    if (event.type === "text") this.#text += event.delta.length;
    if (event.type === "thinking") this.#thinking += event.delta.length;
  }

  log(happened: string, more = ""): void {
    // The dash stands for a field that was not sent, such as the effort of a model without
    // reasoning.
    const { model, reasoning_effort: effort = "-", max_tokens: limit = "-" } = this.#body;
    const tools = arr(this.#body.tools).length;
    const messages = arr(this.#body.messages).length;
    const fields = [...this.#fields].join(",");
    const chunks = [...this.#chunks].join(",");
    this.#log(
      [
        `mistral ${model} (${this.#instance.type}): ${happened}`,
        `sent effort=${effort} max_tokens=${limit} tools=${tools} messages=${messages}`,
        `got events=${this.#events} fields=[${fields}] content=[${chunks}] text=${this.#text} thinking=${this.#thinking} tool_call_pieces=${this.#callPieces} null_ids=${this.#nullIds}`,
        ...(more ? [more] : []),
      ].join("; "),
    );
  }
}

function kindOf(chunk: unknown): string {
  // The empty string gets a kind of its own, which tells a stream of blank pieces from one with
  // real text.
  if (typeof chunk === "string") return chunk ? "string" : "empty string";
  return str(rec(chunk).type) ?? "untyped";
}

export function usageNote(usage: Usage | undefined): string {
  if (!usage) return "no usage";
  const reasoning = usage.reasoning ? ` reasoning=${usage.reasoning}` : "";
  return `usage in=${usage.input} out=${usage.output}${reasoning}`;
}
