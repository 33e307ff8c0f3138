/** The most that are open at once: anybody may begin a sign-in, and few finish it. */
const MOST_OPEN = 1_000;

/** Remembers what each begun sign-in was told, until it is finished or too old. */
export class OpenFlows<Flow> {
  readonly #lifetimeMs: number;
  readonly #now: () => number;
  /** The oldest first. */
  readonly #flows = new Map<string, { readonly flow: Flow; readonly expiresAt: number }>();

  constructor(lifetimeMs: number, now: () => number) {
    this.#lifetimeMs = lifetimeMs;
    this.#now = now;
  }

  add(id: string, flow: Flow): void {
    const now = this.#now();
    for (const [open, { expiresAt }] of this.#flows) {
      if (expiresAt > now && this.#flows.size < MOST_OPEN) break;
      this.#flows.delete(open);
    }
    this.#flows.set(id, { flow, expiresAt: now + this.#lifetimeMs });
  }

  /** Each flow is given out once, whatever then becomes of it. */
  take(id: string): Flow | undefined {
    const open = this.#flows.get(id);
    this.#flows.delete(id);
    return open && open.expiresAt > this.#now() ? open.flow : undefined;
  }
}
