/** Messages as browsers exchange them with a native host: their length in 4 bytes, then JSON. */

const LENGTH_BYTES = 4;
const MOST_BYTES = 64 * 1024 * 1024;

export function frame(json: string): Buffer {
  const text = Buffer.from(json);
  const length = Buffer.alloc(LENGTH_BYTES);
  length.writeUInt32LE(text.length);
  return Buffer.concat([length, text]);
}

/** Takes bytes as they come and hands on each whole message's text. */
export class FrameReader {
  readonly #onMessage: (json: string) => void;
  /** Not joined before they are needed: that would copy a long message again with every piece. */
  #pieces: Buffer[] = [];
  #bytes = 0;

  constructor(onMessage: (json: string) => void) {
    this.#onMessage = onMessage;
  }

  /** Fails when a message announces more than may be. */
  push(piece: Buffer): void {
    this.#pieces.push(piece);
    this.#bytes += piece.length;
    for (;;) {
      const length = this.#announced();
      if (length === null || this.#bytes < LENGTH_BYTES + length) return;
      const all = this.#joined();
      const rest = all.subarray(LENGTH_BYTES + length);
      this.#pieces = [rest];
      this.#bytes = rest.length;
      this.#onMessage(all.toString("utf8", LENGTH_BYTES, LENGTH_BYTES + length));
    }
  }

  #announced(): number | null {
    if (this.#bytes < LENGTH_BYTES) return null;
    const [first = Buffer.alloc(0)] = this.#pieces;
    const start = first.length < LENGTH_BYTES ? this.#joined() : first;
    const length = start.readUInt32LE();
    if (length > MOST_BYTES) throw new Error("message too large");
    return length;
  }

  #joined(): Buffer {
    const [first] = this.#pieces;
    const joined = first && this.#pieces.length === 1 ? first : Buffer.concat(this.#pieces);
    this.#pieces = [joined];
    return joined;
  }
}
