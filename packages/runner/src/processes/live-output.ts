const BATCH_MS = 40;
/** Nobody shows more than the first million characters of a running command. */
const MAX_CHARS = 4_000_000;

/** Hands a running command's output on in batches, as a chatty command writes thousands of pieces. */
export class LiveOutput {
  readonly #send: (text: string) => void;
  #batch = "";
  #sent = 0;
  #timer: NodeJS.Timeout | null = null;

  constructor(send: (text: string) => void) {
    this.#send = send;
  }

  push(text: string): void {
    if (this.#sent + this.#batch.length >= MAX_CHARS) return;
    this.#batch += text;
    this.#timer ??= setTimeout(() => this.#flush(), BATCH_MS);
  }

  /** Sends what is left. */
  end(): void {
    if (this.#timer) this.#flush();
  }

  #flush(): void {
    if (this.#timer) clearTimeout(this.#timer);
    this.#timer = null;
    this.#sent += this.#batch.length;
    this.#send(this.#batch);
    this.#batch = "";
  }
}
