import { StringDecoder } from "node:string_decoder";

const KEPT_OUTPUT_CHARS = 262_144;

export interface MissedOutput {
  readonly data: string;
  /** More was missed than is kept. */
  readonly truncated: boolean;
}

/** What a terminal printed: how much it was in all, and the end of it. */
export class TerminalOutput {
  readonly #decoder = new StringDecoder("utf8");
  #written = 0;
  #kept = "";
  /** How much of it the client has been sent. */
  #sent = 0;

  /** The bytes may end within a character. */
  add(bytes: Buffer): void {
    const text = this.#decoder.write(bytes);
    this.#written += text.length;
    this.#kept += text;
    // Cut seldom, as each cut copies the text.
    if (this.#kept.length > 2 * KEPT_OUTPUT_CHARS)
      this.#kept = this.#kept.slice(-KEPT_OUTPUT_CHARS);
  }

  /** What a client still lacks that has had the first `since` characters. */
  resume(since: number): MissedOutput {
    this.#sent = Math.min(since, this.#written);
    return { truncated: this.#written - this.#sent > KEPT_OUTPUT_CHARS, data: this.next() };
  }

  /** What the client hasn't been sent yet, as far as it is kept. */
  next(): string {
    const missed = Math.min(this.#written - this.#sent, KEPT_OUTPUT_CHARS);
    // The client counts what it gets: what it never gets must not count here either.
    this.#sent += missed;
    this.#written = this.#sent;
    return missed === 0 ? "" : this.#kept.slice(-missed);
  }
}
