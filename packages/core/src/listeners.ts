/** Those who want to hear of one kind of event, called in the order in which they came. */
export class Listeners<Event> {
  readonly #listeners = new Set<(event: Event) => void>();

  /** Returns the function that ends the subscription. */
  add(listener: (event: Event) => void): () => void {
    // Wrapped, so that each subscription is one of its own, even of the same function.
    const own = (event: Event) => listener(event);
    this.#listeners.add(own);
    return () => {
      this.#listeners.delete(own);
    };
  }

  tell(event: Event): void {
    for (const listener of [...this.#listeners]) listener(event);
  }
}
