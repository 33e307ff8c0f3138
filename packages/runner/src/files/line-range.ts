const NEWLINE = 0x0a;

export interface LineRangeLimits {
  /** The first line to keep, counted from 0. */
  readonly first: number;
  readonly count: number;
  readonly maxBytes: number;
}

/** Picks a range of lines out of a stream of bytes, each with its ending, and counts them all. */
export class LineRange {
  readonly #limits: LineRangeLimits;
  readonly #kept: Buffer[] = [];
  #keptBytes = 0;
  /** Line breaks so far, which is the number of the line that is open now. */
  #line = 0;
  #openLine = false;
  /** True when something after the first line of the range was left out. */
  cut = false;

  constructor(limits: LineRangeLimits) {
    this.#limits = limits;
  }

  get totalLines(): number {
    return this.#line + (this.#openLine ? 1 : 0);
  }

  push(chunk: Buffer): void {
    const { first, count } = this.#limits;
    const breaks = countLineBreaks(chunk);
    const start = startOfLine(chunk, breaks, first - this.#line);
    const end = startOfLine(chunk, breaks, first + count - this.#line);
    if (start < end) this.#keep(chunk.subarray(start, end));
    if (end < chunk.length) this.cut = true;
    this.#line += breaks;
    this.#openLine = chunk[chunk.length - 1] !== NEWLINE;
  }

  bytes(): Buffer {
    return Buffer.concat(this.#kept);
  }

  /** The bytes without a last character that the size limit cut in two. */
  wholeCharacters(): Buffer {
    const bytes = this.bytes();
    if (!this.cut || this.#keptBytes < this.#limits.maxBytes) return bytes;
    let start = bytes.length - 1;
    while (start > bytes.length - 4 && ((bytes[start] ?? 0) & 0xc0) === 0x80) start--;
    const lead = bytes[start] ?? 0;
    const length = lead < 0xc0 ? 1 : lead < 0xe0 ? 2 : lead < 0xf0 ? 3 : 4;
    return start + length > bytes.length ? bytes.subarray(0, start) : bytes;
  }

  #keep(part: Buffer): void {
    const kept = part.subarray(0, this.#limits.maxBytes - this.#keptBytes);
    if (kept.length < part.length) this.cut = true;
    if (kept.length === 0) return;
    this.#kept.push(Buffer.from(kept));
    this.#keptBytes += kept.length;
  }
}

/**
 * Where the line after so many line breaks begins in the chunk: 0 when it began before, the chunk's
 * length when it begins later.
 */
function startOfLine(chunk: Buffer, breaksInChunk: number, breaksBefore: number): number {
  if (breaksBefore > breaksInChunk) return chunk.length;
  let start = 0;
  for (let line = 0; line < breaksBefore; line++) start = chunk.indexOf(NEWLINE, start) + 1;
  return start;
}

/**
 * Counts four bytes at a time, which is three times as fast as a plain loop: the lines of a huge
 * log are counted for every part that is read of it.
 */
function countLineBreaks(chunk: Buffer): number {
  const words = new Uint32Array(chunk.buffer, chunk.byteOffset, chunk.length >>> 2);
  let count = 0;
  for (let at = 0; at < words.length; ) {
    // Each byte of `found` counts the line breaks at its place, so it holds 255 rounds.
    let found = 0;
    for (const end = Math.min(at + 255, words.length); at < end; at++) {
      const word = (words[at] ?? 0) ^ 0x0a0a0a0a;
      const notZero = ((word & 0x7f7f7f7f) + 0x7f7f7f7f) | word;
      found = (found + ((~notZero & 0x80808080) >>> 7)) | 0;
    }
    count += (found & 255) + ((found >>> 8) & 255) + ((found >>> 16) & 255) + (found >>> 24);
  }
  for (let at = words.length * 4; at < chunk.length; at++) if (chunk[at] === NEWLINE) count++;
  return count;
}
