/*
 * Keeps one GitHub sign-in and trades its token for Copilot sessions that are renewed when due.
 * `signIn` answers a code and polls in the background until `#accept` takes the account over and
 * stores it. `credentials` loads the account on first use and renews its session when needed. A
 * sign-out or a new sign-in can happen during an await, so late results are compared with the
 * current `#account` or `#attempt` before they change anything.
 */
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import type { CopilotStatus } from "@velmora/protocol/rpc/contract/providers";
import { z } from "zod";
import { type Clock, systemClock } from "../../clock.ts";
import { parseJson } from "../../loose-values.ts";
import type { SecretStore } from "../../secrets/secret-store.ts";
import {
  CopilotRefused,
  type CopilotSession,
  type DeviceCode,
  requestAccess,
  requestDeviceCode,
  requestLogin,
  requestSession,
} from "./github-sign-in.ts";

export interface CopilotAuthDeps {
  readonly fetch: typeof fetch;
  readonly secrets: Pick<SecretStore, "get" | "set" | "delete">;
  readonly clock?: Pick<Clock, "now" | "sleep">;
}

/** What requests to Copilot need of the sign-in. */
export type CopilotAccess = Pick<CopilotAuth, "credentials">;

/**
 * `expiresAt` is in milliseconds on the auth's clock: 900 seconds from GitHub become now +
 * 900,000.
 */
export interface CopilotCode {
  readonly userCode: string;
  readonly verificationUri: string;
  readonly expiresAt: number;
}

/** There is no usable sign-in. */
export class CopilotSignedOut extends Error {
  override readonly name = "CopilotSignedOut";

  constructor(message = "Sign in with GitHub in Settings › Admin › Providers.") {
    super(message);
  }
}

/**
 * Names both the stored secret and the queue of its writes, so that all writes run in one line.
 */
const SECRET_ID = "copilot-oauth";
const USUAL_INTERVAL_MS = 5_000;
const EXPIRED = "The code expired before it was entered. Start the sign-in again.";

/**
 * A malformed login is dropped and the account kept; without a token the whole record is void.
 */
const StoredAccount = z.object({
  githubToken: z.string().min(1),
  login: z.string().optional().catch(undefined),
});
type StoredAccount = z.infer<typeof StoredAccount>;

/** One signed-in state. What was begun for it ends with it, and changes nothing of the next. */
interface Account {
  readonly stored: StoredAccount;
  /**
   * Missing after a load from the store, since only the GitHub token and the login are kept there.
   */
  session?: CopilotSession | undefined;
  renewal?: Promise<CopilotSession> | undefined;
}

/**
 * Compared by identity to tell whether a sign-in is still the current one. `code` is missing until
 * GitHub has answered.
 */
interface Attempt {
  readonly stop: AbortController;
  code?: CopilotCode;
}

/** The backend's one sign-in to a GitHub Copilot subscription. */
export class CopilotAuth {
  readonly #fetch: typeof fetch;
  readonly #secrets: CopilotAuthDeps["secrets"];
  readonly #clock: Pick<Clock, "now" | "sleep">;
  /** In order, so that a slow write can't bring back what was deleted after it. */
  readonly #writes = new KeyedQueue<string>();
  /** Undefined until the stored one was read, null while signed out. */
  #account: Account | null | undefined;
  /**
   * Shared by callers that arrive during the first read, and never reset: the store is read once
   * at most.
   */
  #reading: Promise<Account | null> | undefined;
  #attempt: Attempt | undefined;
  /**
   * The last message from a sign-in, a renewal or the store, for `status` and for the error that
   * `credentials` throws.
   */
  #failure: string | undefined;

  constructor({ fetch, secrets, clock = systemClock }: CopilotAuthDeps) {
    this.#fetch = fetch;
    this.#secrets = secrets;
    this.#clock = clock;
  }

  async status(): Promise<CopilotStatus> {
    const account = await this.#load();
    const login = account?.stored.login;
    return {
      signedIn: account !== null,
      signingIn: this.#attempt !== undefined,
      ...(login && { login }),
      ...this.#attempt?.code,
      ...(this.#failure && { error: this.#failure }),
    };
  }

  /** Answers the code that the person has to enter on GitHub's page; the rest happens by itself. */
  async signIn(): Promise<CopilotCode> {
    // Ends only a running attempt. An account already signed in stays usable until `#accept`
    // replaces it.
    this.cancel();
    this.#failure = undefined;
    const attempt: Attempt = { stop: new AbortController() };
    this.#attempt = attempt;
    try {
      const device = await requestDeviceCode(this.#fetch);
      // A cancel or a second sign-in may have come during the request. Going on would start
      // polling for a code nobody waits for.
      if (this.#attempt !== attempt) throw new Error("The sign-in was cancelled.");
      const code = {
        userCode: device.user_code,
        verificationUri: device.verification_uri,
        expiresAt: this.#clock.now() + device.expires_in * 1000,
      };
      attempt.code = code;
      // Not awaited, because the caller needs the code first. The catch puts a failure into the
      // status, where it would otherwise be an unhandled rejection.
      this.#poll(attempt, device, code.expiresAt).catch((error: unknown) => {
        const message = error instanceof Error && error.message;
        this.#end(attempt, message || "The sign-in failed.");
      });
      return code;
    } catch (error) {
      // Ends without a message, as the caller gets the error itself.
      this.#end(attempt);
      throw error;
    }
  }

  cancel(): void {
    if (this.#attempt) this.#end(this.#attempt);
  }

  async signOut(): Promise<void> {
    this.cancel();
    // Set before the secret is deleted, so that `credentials` refuses at once and a renewal under
    // way finds its account replaced.
    this.#account = null;
    this.#failure = undefined;
    await this.#write(() => this.#secrets.delete(SECRET_ID));
  }

  /** @param force exchanges the token although it looks fresh: the service refused it */
  async credentials({ force = false } = {}): Promise<CopilotSession> {
    const account = await this.#load();
    if (!account) throw new CopilotSignedOut(this.#failure);
    const { session } = account;
    if (!force && session && this.#clock.now() < session.renewAt) return session;
    // A forced call also joins a renewal that is already running. It is cleared on success and
    // failure alike, so a failed one can be tried again.
    account.renewal ??= this.#renew(account).finally(() => {
      account.renewal = undefined;
    });
    return account.renewal;
  }

  async #renew(account: Account): Promise<CopilotSession> {
    try {
      const session = await this.#requestSession(account.stored.githubToken);
      // The account was signed out or replaced during the exchange, so its session must not be
      // handed out.
      if (this.#account !== account) throw new CopilotSignedOut();
      account.session = session;
      this.#failure = undefined;
      return session;
    } catch (error) {
      // Other errors, such as a 500, pass unchanged and leave the account and the status as they
      // were.
      if (!(error instanceof CopilotRefused) || ![401, 403, 404].includes(error.status)) {
        throw error;
      }
      if (this.#account === account) {
        this.#failure = error.message;
        // Only 401 voids the GitHub token. After 403 or 404 it is kept, so a later call can
        // succeed once there is a subscription.
        if (error.status === 401) {
          this.#account = null;
          await this.#write(() => this.#secrets.delete(SECRET_ID));
        }
      }
      throw new CopilotSignedOut(error.message);
    }
  }

  /** Asks until the person has entered the code. */
  async #poll(attempt: Attempt, device: DeviceCode, expiresAt: number): Promise<void> {
    const { signal } = attempt.stop;
    // A missing interval, or one of 0, gives 5 s; 8 gives 8,000 ms.
    let intervalMs = device.interval ? device.interval * 1000 : USUAL_INTERVAL_MS;
    for (;;) {
      await this.#clock.sleep(intervalMs, signal);
      // Checked after each await, since a cancel during the wait or the request must not lead to
      // `#accept`.
      if (signal.aborted) return;
      if (this.#clock.now() >= expiresAt) throw new Error(EXPIRED);
      const answer = await requestAccess(this.#fetch, device.device_code);
      if (signal.aborted) return;
      // Without a usable answer the polling goes on at the same pace, until the code expires.
      if (!answer) continue;
      if (answer.access_token) return this.#accept(attempt, answer.access_token);
      switch (answer.error) {
        case "authorization_pending":
          break;
        case "slow_down":
          // From 5 s, an answer without an interval leads to 10 s and one that names 30 leads to
          // 30 s. The pace never gets faster.
          intervalMs = Math.max(intervalMs + 5_000, (answer.interval ?? 0) * 1000);
          break;
        case "expired_token":
          throw new Error(EXPIRED);
        case "access_denied":
          throw new Error("The sign-in was declined on GitHub.");
        default: {
          const reason = answer.error_description ?? answer.error ?? "no token";
          throw new Error(`GitHub did not sign you in (${reason}).`);
        }
      }
    }
  }

  /** An account without a subscription fails here, and is never stored. */
  async #accept(attempt: Attempt, githubToken: string): Promise<void> {
    const session = await this.#requestSession(githubToken);
    const login = await requestLogin(this.#fetch, githubToken);
    // Two requests have passed since the token came, and the attempt may have been cancelled
    // during either.
    if (this.#attempt !== attempt) return;
    const stored = { githubToken, ...(login && { login }) };
    // No await stands between this and `#end`, so `status` can't catch a moment that is neither
    // signing in nor signed in. The write comes last: the sign-in holds even if it fails.
    this.#account = { stored, session };
    this.#end(attempt);
    const value = JSON.stringify(stored);
    const secret = {
      id: SECRET_ID,
      label: "GitHub Copilot sign-in",
      kind: "token",
      value,
    } as const;
    await this.#write(() => this.#secrets.set(secret));
  }

  /** Only the open attempt can end: a replaced one has nothing more to say. */
  #end(attempt: Attempt, failure?: string): void {
    if (this.#attempt !== attempt) return;
    this.#attempt = undefined;
    this.#failure = failure;
    attempt.stop.abort();
  }

  #requestSession(githubToken: string): Promise<CopilotSession> {
    return requestSession(this.#fetch, githubToken, () => this.#clock.now());
  }

  async #load(): Promise<Account | null> {
    // Null is an answer too, so only undefined leads to the store.
    if (this.#account !== undefined) return this.#account;
    this.#reading ??= this.#read();
    const account = await this.#reading;
    // Whoever signed in or out in the meantime knows better.
    if (this.#account === undefined) this.#account = account;
    return this.#account;
  }

  async #read(): Promise<Account | null> {
    // A store that can't be read counts as signed out, and its message shows in the status.
    const value = await this.#secrets.get(SECRET_ID).catch((error: Error) => {
      this.#failure = error.message;
    });
    const stored = StoredAccount.safeParse(parseJson(value ?? "")).data;
    return stored ? { stored } : null;
  }

  /** What can't be stored holds until the backend starts anew. */
  async #write(task: () => unknown): Promise<void> {
    // The async wrapper turns a task that throws at once into a rejection, so the catch covers
    // that as well.
    await this.#writes.run(SECRET_ID, async () => task()).catch(() => {});
  }
}
