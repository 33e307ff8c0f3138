import type { Clock } from "../../clock.ts";
import type { PendingSignIn } from "./pending-sign-in.ts";

const SIGN_IN_TIMEOUT_MS = 600_000;

export interface SignInStarter {
  readonly userId: string;
  /** Started in a web browser, which is then signed in when it comes back. */
  readonly browser: boolean;
  /** The address under which the starter reached this server. */
  readonly origin: string | null;
}

export interface WaitingSignIn {
  readonly connector: string;
  readonly flow: PendingSignIn;
  readonly starter: SignInStarter;
  /** Stops listening for the browser on this computer. */
  readonly close?: (() => void) | undefined;
}

/** The sign-ins whose page is open, at most one for each connector. */
export class SignIns {
  readonly #clock: Pick<Clock, "sleep">;
  readonly #waiting = new Map<string, WaitingSignIn & { readonly over: AbortController }>();

  constructor(clock: Pick<Clock, "sleep">) {
    this.#clock = clock;
  }

  has(connector: string): boolean {
    return this.#waiting.has(connector);
  }

  /** Whether a browser that came back was sent by one of them. */
  owns(state: string | null): boolean {
    return this.#find(state) !== undefined;
  }

  /** @param expired is called when the person takes too long */
  add(signIn: WaitingSignIn, expired: () => void): void {
    const over = new AbortController();
    this.#waiting.set(signIn.connector, { ...signIn, over });
    void this.#clock.sleep(SIGN_IN_TIMEOUT_MS, over.signal).then(() => {
      if (!over.signal.aborted) expired();
    });
  }

  /** Nobody can come back to it any more; false when there was none. */
  cancel(connector: string): boolean {
    const signIn = this.#remove(connector);
    signIn?.close?.();
    return signIn !== undefined;
  }

  /** Takes out the one that a browser came back to, which works only once. */
  take(state: string | null): WaitingSignIn | undefined {
    const signIn = this.#find(state);
    return signIn && this.#remove(signIn.connector);
  }

  #find(state: string | null): WaitingSignIn | undefined {
    return [...this.#waiting.values()].find(({ flow }) => flow.id === state);
  }

  #remove(connector: string): WaitingSignIn | undefined {
    const signIn = this.#waiting.get(connector);
    signIn?.over.abort();
    this.#waiting.delete(connector);
    return signIn;
  }
}
