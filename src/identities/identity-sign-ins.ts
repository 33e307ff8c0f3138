/*
 * Runs one sign-in at a time for a server's identity providers. A call either joins the sign-in
 * under way or replaces it: the new one closes the old window, waits for its outcome, asks the
 * server for the provider's address and then opens its own window.
 */
import type { IdentityOutcome } from "@velmora/protocol/desktop-bridge";
import { openSignInWindow, type SignIn, type SignInWindow } from "./sign-in-window.ts";
import { type ServerLogin, startLinking } from "./start-linking.ts";

export interface IdentityProvider {
  readonly id: string;
  readonly name: string;
}

export interface IdentityNeeds extends Pick<SignIn, "env" | "isHidden"> {
  /** Null when there is none. */
  readonly program: () => string | null;
  readonly fetch: typeof fetch;
  readonly open?: (signIn: SignIn) => SignInWindow;
}

interface Running {
  readonly key: string;
  readonly outcome: Promise<IdentityOutcome>;
  window: SignInWindow | null;
  isReplaced: boolean;
}

/** Connects sign-in providers to people's accounts on a server, one at a time. */
export class IdentitySignIns {
  readonly #needs: IdentityNeeds;
  #running: Running | null = null;

  constructor(needs: IdentityNeeds) {
    this.#needs = needs;
  }

  /** Asked again for the same provider, it shares the open window; for another, that one closes. */
  async connect(login: ServerLogin, provider: IdentityProvider): Promise<IdentityOutcome> {
    // The token is not part of the key: the same server and provider count as the same sign-in.
    const key = `${login.serverUrl} ${provider.id}`;
    const before = this.#running;
    if (before?.key === key) {
      before.window?.focus();
      return await before.outcome;
    }
    // The run starts a microtask later, since it is handed `running`, which doesn't exist until
    // this object is complete.
    const running: Running = {
      key,
      window: null,
      isReplaced: false,
      outcome: Promise.resolve().then(() => this.#run(running, before, login, provider)),
    };
    // Set before the first await, so a call made right after this one sees it.
    this.#running = running;
    try {
      return await running.outcome;
    } finally {
      // A later sign-in may have taken the place meanwhile, and must stay findable.
      if (this.#running === running) this.#running = null;
    }
  }

  async #run(
    running: Running,
    before: Running | null,
    login: ServerLogin,
    provider: IdentityProvider,
  ): Promise<IdentityOutcome> {
    if (before) {
      // The earlier one may have no window to close yet. Then this mark stops it once its start is
      // answered: if B waits for A and C comes, B ends as cancelled without opening a window.
      before.isReplaced = true;
      before.window?.close();
      await before.outcome;
    }
    const { fetch, program, env, isHidden, open = openSignInWindow } = this.#needs;
    const start = await startLinking(login, provider.id, fetch);
    if (!("url" in start)) return { status: "failed", ...start };
    if (running.isReplaced) return { status: "cancelled" };
    const browser = program();
    if (!browser) return { status: "failed", message: "There is no browser for the sign-in." };
    const { serverUrl } = login;
    const page = { serverUrl, providerName: provider.name, ...start };
    running.window = open({ program: browser, env, isHidden, ...page });
    return await running.window.outcome;
  }
}
