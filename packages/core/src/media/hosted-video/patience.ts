const MAX_FAILURES = 5;

/** With a service that is asked how a job gets on: that it is busy for a moment doesn't end the job. */
export class Patience {
  #failures = 0;

  /** Whether it may be asked again after this answer. */
  bears({ ok, status }: Pick<Response, "ok" | "status">): boolean {
    this.#failures = ok ? 0 : this.#failures + 1;
    return ok || ((status === 429 || status >= 500) && this.#failures <= MAX_FAILURES);
  }
}
