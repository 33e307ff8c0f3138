/** Cuts a stream of text into lines, which end with "\n", "\r\n" or a lone "\r". */
export class LineSplitter {
  readonly #onLine: (line: string) => void;
  /** The line that isn't whole yet, in pieces: joining them at each arrival would be quadratic. */
  #open: string[] = [];
  #endedInReturn = false;

  constructor(onLine: (line: string) => void) {
    this.#onLine = onLine;
  }

  push(text: string): void {
    if (!text) return;
    // The line was already delivered at its "\r"; the "\n" belongs to the same end.
    const fresh = this.#endedInReturn && text.startsWith("\n") ? text.slice(1) : text;
    this.#endedInReturn = text.endsWith("\r");

    const pieces = fresh.split(/\r\n|\n|\r/);
    const rest = pieces.pop();
    for (const piece of pieces) {
      this.#open.push(piece);
      this.#deliver();
    }
    if (rest) this.#open.push(rest);
  }

  /** Delivers a last line that has no end. */
  end(): void {
    if (this.#open.length) this.#deliver();
  }

  #deliver(): void {
    const line = this.#open.join("");
    this.#open = [];
    this.#onLine(line);
  }
}
