import type { StreamEvent } from "./model-adapter.ts";
import { textDelta } from "./text-delta.ts";

const OPEN = "<think>";
const CLOSE = "</think>";

/**
 * Tells thinking from the answer where a server doesn't: it then stands in tags at the beginning of
 * the text, which comes in any pieces.
 */
export class ThinkingTags {
  #state: "start" | "thinking" | "behind" | "text" = "start";
  /** What may be the beginning of a tag. */
  #held = "";
  #hasThought = false;

  read(piece: string): StreamEvent[] {
    if (this.#state === "text") return [{ type: "text", delta: piece }];
    const text = this.#held + piece;
    this.#held = "";
    if (this.#state === "start") return this.#readStart(text);
    return this.#state === "thinking" ? this.#readThinking(text) : this.#readBehind(text);
  }

  /** What was held back when the text ended. */
  end(): StreamEvent[] {
    const held = this.#held;
    this.#held = "";
    return textDelta(this.#state === "thinking" ? "thinking" : "text", held);
  }

  #readStart(text: string): StreamEvent[] {
    const begun = text.trimStart();
    if (begun.startsWith(OPEN)) {
      this.#state = "thinking";
      return this.#readThinking(begun.slice(OPEN.length));
    }
    if (OPEN.startsWith(begun)) {
      this.#held = text;
      return [];
    }
    this.#state = "text";
    return textDelta("text", text);
  }

  #readThinking(piece: string): StreamEvent[] {
    const text = this.#hasThought ? piece : piece.trimStart();
    const close = text.indexOf(CLOSE);
    if (close >= 0) {
      this.#state = "behind";
      const behind = this.#readBehind(text.slice(close + CLOSE.length));
      return [...textDelta("thinking", text.slice(0, close).trimEnd()), ...behind];
    }
    // Blank lines before the closing tag belong to it.
    const last = text.lastIndexOf("<");
    const mayClose = last >= 0 && CLOSE.startsWith(text.slice(last));
    const thought = text.slice(0, mayClose ? last : text.length).trimEnd();
    this.#held = text.slice(thought.length);
    this.#hasThought ||= thought !== "";
    return textDelta("thinking", thought);
  }

  #readBehind(text: string): StreamEvent[] {
    const answer = text.trimStart();
    if (answer) this.#state = "text";
    return textDelta("text", answer);
  }
}
