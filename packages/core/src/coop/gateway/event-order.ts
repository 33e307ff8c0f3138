/**
 * Notices that events of a followed session got lost. Its host numbers them without a gap, but drops
 * them for a guest whose connection can't keep up.
 */
export class EventOrder {
  #last = 0;
  /** False while nobody follows the session, or until its conversation is here. */
  #isWhole = false;

  /** The session is read anew, or no more: the events may go on anywhere. */
  interrupted(): void {
    this.#last = 0;
    this.#isWhole = false;
  }

  /** The conversation came, as it was after the event with this number. Later ones may be here already. */
  loaded(seq: number): void {
    this.#last = Math.max(this.#last, seq);
    this.#isWhole = true;
  }

  /** False for an event before which others are missing. That is told once, until all is loaded again. */
  follows(seq: number): boolean {
    const isMissing = this.#isWhole && seq > this.#last + 1;
    this.#last = Math.max(this.#last, seq);
    if (isMissing) this.#isWhole = false;
    return !isMissing;
  }
}
