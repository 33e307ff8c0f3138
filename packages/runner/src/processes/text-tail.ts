/** The last part of a growing text; offsets count its UTF-16 units from the very beginning. */
export class TextTail {
  readonly #max: number;
  #text = "";
  #dropped = 0;

  constructor(max: number) {
    this.#max = max;
  }

  get length(): number {
    return this.#dropped + this.#text.length;
  }

  push(text: string): void {
    this.#text += text;
    // Cutting at every push would copy the whole text for each small piece.
    if (this.#text.length < 2 * this.#max) return;
    const dropped = this.#text.length - this.#max;
    this.#text = this.#text.slice(dropped);
    this.#dropped += dropped;
  }

  /** The text from an offset on; `truncated` when some of that is no longer kept. */
  since(offset: number): { readonly text: string; readonly truncated: boolean } {
    const first = Math.max(0, this.length - this.#max);
    const start = Math.max(offset, first);
    return { text: this.#text.slice(start - this.#dropped), truncated: offset < first };
  }
}
