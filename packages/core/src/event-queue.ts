/** Carries events from one who can't wait to one who takes them when ready. */
export class EventQueue<Event> {
  #events: Event[] = [];
  #ended = false;
  #failure: unknown;
  #wake = () => {};

  push(...events: readonly Event[]): void {
    this.#events.push(...events);
    this.#wake();
  }

  /** @param failure what the taker fails with, after the events that came before */
  end(failure?: unknown): void {
    this.#ended = true;
    this.#failure ??= failure;
    this.#wake();
  }

  async *[Symbol.asyncIterator](): AsyncGenerator<Event, void, undefined> {
    for (;;) {
      const events = this.#events;
      this.#events = [];
      for (const event of events) yield event;
      if (this.#events.length > 0) continue;
      if (this.#failure !== undefined) throw this.#failure;
      if (this.#ended) return;
      await new Promise<void>((resolve) => {
        this.#wake = resolve;
      });
    }
  }
}
