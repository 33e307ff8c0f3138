export interface ReconnectionOptions {
  readonly connect: () => Promise<void>;
  /** True if trying again is of no use. */
  readonly isOver: (failure: unknown) => boolean;
  readonly backoff: (failures: number) => number;
}

/** Connects again after a while, and later and later as long as that fails. */
export class Reconnection {
  readonly #options: ReconnectionOptions;
  #failures = 0;
  #timer: NodeJS.Timeout | null = null;
  #stopped = false;

  constructor(options: ReconnectionOptions) {
    this.#options = options;
  }

  schedule(): void {
    if (this.#stopped || this.#timer) return;
    this.#failures++;
    this.#timer = setTimeout(() => {
      this.#timer = null;
      void this.#connect();
    }, this.#options.backoff(this.#failures));
  }

  succeeded(): void {
    this.#failures = 0;
  }

  stop(): void {
    this.#stopped = true;
    if (this.#timer) clearTimeout(this.#timer);
  }

  async #connect(): Promise<void> {
    try {
      await this.#options.connect();
    } catch (failure) {
      if (!this.#options.isOver(failure)) this.schedule();
    }
  }
}
