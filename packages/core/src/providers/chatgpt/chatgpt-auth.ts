/*
 * Keeps the backend's one ChatGPT sign-in: it runs sign-in attempts, hands out credentials and
 * renews them before they expire. Two fields carry the state, the session and the open attempt,
 * and they change independently: an attempt replaces the session only when it succeeds. Async work
 * holds on to the session or attempt it began with and compares it with the current one after
 * waiting, so late results are dropped. Memory changes first and the secret store follows through
 * a queue, so a failed write doesn't undo a sign-in.
 */
import { randomUUID } from "node:crypto";
import { SERVICES } from "@velmora/protocol/build";
import type { ChatGptStatus } from "@velmora/protocol/rpc/contract/providers";
import { type Clock, systemClock } from "../../clock.ts";
import { parseJson } from "../../loose-values.ts";
import { messageOf } from "../../message-of.ts";
import type { SecretStore } from "../../secrets/secret-store.ts";
import { browserSignIn } from "./browser-sign-in.ts";
import { ChatGptTokens, holderOf, isStale, newTokens, renewedTokens } from "./chatgpt-tokens.ts";
import {
  askForGrant,
  type DeviceCode,
  type DeviceRequest,
  exchangeCode,
  type Grant,
  renewTokens,
  requestDeviceCode,
  SignInRefused,
} from "./openai-sign-in.ts";
import { type ChatGptLimits, observedWindows, usageWindows } from "./plan-limits.ts";

export interface ChatGptAuthDeps {
  readonly fetch: typeof fetch;
  readonly secrets: Pick<SecretStore, "get" | "set" | "delete">;
  /** Where the browser comes back to; 0 lets the system choose. */
  readonly port?: number;
  readonly clock?: Pick<Clock, "now" | "sleep">;
}

export interface ChatGptCredentials {
  readonly accessToken: string;
  readonly accountId: string;
  readonly installationId: string;
}

/** What requests to the plan's service need of the sign-in. */
export type PlanAccess = Pick<ChatGptAuth, "credentials" | "observe">;

/** There is no usable sign-in. */
export class ChatGptSignedOut extends Error {
  override readonly name = "ChatGptSignedOut";

  constructor(message = "Sign in with ChatGPT in Settings › Admin › Providers.") {
    super(message);
  }
}

const CALLBACK_PORT = 1455;
const SECRET_ID = "chatgpt-oauth";
const SIGN_IN_MS = 5 * 60_000;
const DEVICE_SIGN_IN_MS = 15 * 60_000;
const USAGE_TTL_MS = 30_000;
const USAGE_REQUEST_MS = 5000;
const USAGE_URL = new URL("/backend-api/wham/usage", SERVICES.chatGpt.api).href;

const EXPIRED = "Your ChatGPT sign-in has expired or was revoked. Sign in again.";
const DEVICE_NOT_STARTED = "ChatGPT could not start device sign-in. Try again.";
const DEVICE_NOT_COMPLETED = "ChatGPT could not complete device sign-in. Start it again.";

/** One signed-in state. What was begun for it ends with it, and changes nothing of the next. */
interface Session {
  tokens: ChatGptTokens;
  renewal?: Promise<void> | undefined;
  /**
   * Zero means never tried, so the first status asks for the usage. A failed try counts as well.
   */
  usageTriedAt: number;
  usageRead?: Promise<void> | undefined;
  /** Newer than what the ID token says. */
  plan?: string | undefined;
  limits?: ChatGptLimits | undefined;
}

interface Attempt {
  /**
   * Ends all that belongs to the attempt: its timer, the listening and the device polling.
   */
  readonly stop: AbortController;
  device?: DeviceCode;
}

/** The backend's one sign-in to a ChatGPT subscription. */
export class ChatGptAuth {
  readonly #fetch: typeof fetch;
  readonly #secrets: ChatGptAuthDeps["secrets"];
  readonly #port: number;
  readonly #clock: Pick<Clock, "now" | "sleep">;
  /** Undefined until the stored one was read, null while signed out. */
  #session: Session | null | undefined;
  /**
   * Kept after it settles, so the store is read once and early callers share that read.
   */
  #reading: Promise<Session | null> | undefined;
  #writes: Promise<void> = Promise.resolve();
  #attempt: Attempt | undefined;
  /**
   * The last reason for not being signed in. It is shown in the status and becomes the message for
   * callers without a session.
   */
  #failure: string | undefined;

  constructor({ fetch, secrets, port = CALLBACK_PORT, clock = systemClock }: ChatGptAuthDeps) {
    this.#fetch = fetch;
    this.#secrets = secrets;
    this.#port = port;
    this.#clock = clock;
  }

  async status(): Promise<ChatGptStatus> {
    const before = await this.#load();
    if (before) await this.#refreshUsage(before);
    // Read again, because fetching the usage may renew the tokens, and a refused renewal signs
    // out.
    const session = this.#session;
    const holder = session && holderOf(session.tokens.idToken);
    return {
      available: true,
      signedIn: Boolean(session),
      signingIn: this.#attempt !== undefined,
      device: this.#attempt?.device,
      email: holder?.email,
      plan: session?.plan ?? holder?.plan,
      error: this.#failure,
      limits: session?.limits,
    };
  }

  /** For a backend on the person's own computer. Answers the page to open in the browser there. */
  async signIn(): Promise<{ readonly url: string }> {
    const attempt = this.#begin(SIGN_IN_MS, "The sign-in timed out. Start it again.");
    try {
      const url = await browserSignIn({
        port: this.#port,
        signal: attempt.stop.signal,
        redeem: async (grant) => {
          try {
            await this.#redeem(attempt, grant);
          } catch (error) {
            // Does nothing if the attempt was cancelled meanwhile. The error goes on either way,
            // so that the browser gets the page for a failure.
            this.#end(attempt, messageOf(error) || "The sign-in failed.");
            throw error;
          }
        },
        refused: (reason) => this.#end(attempt, `ChatGPT did not sign you in (${reason}).`),
      });
      // While the server was starting, the attempt may have been cancelled, replaced or timed out.
      // Its URL would then lead back to a closed port.
      if (attempt === this.#attempt) return { url };
    } catch (error) {
      this.#end(attempt, messageOf(error) || "The sign-in could not start.");
      throw error;
    }
    // After a timeout the failure holds its message; a cancel or a new attempt leaves it empty.
    throw new Error(this.#failure ?? "The sign-in was cancelled.");
  }

  /** For a server, to which no browser can come back: the person enters a code on a page. */
  async signInDevice(): Promise<DeviceCode> {
    const attempt = this.#begin(
      DEVICE_SIGN_IN_MS,
      "The device sign-in timed out after 15 minutes. Start it again.",
    );
    const { signal } = attempt.stop;
    try {
      const request = await requestDeviceCode(this.#fetch, signal);
      // A cancel can come just as the answer arrives, and no code may be shown for it then.
      signal.throwIfAborted();
      const { url, userCode } = request;
      attempt.device = { url, userCode };
      // Not awaited, since the person needs the code now. How the polling ends is told by the
      // status alone.
      this.#pollDevice(attempt, request).catch(() => this.#end(attempt, DEVICE_NOT_COMPLETED));
      return attempt.device;
    } catch {
      // An abort has ended the attempt already, so its own reason is told instead of a failed
      // start.
      if (signal.aborted) {
        throw new Error(this.#failure ?? "The device sign-in was cancelled.");
      }
      this.#end(attempt, DEVICE_NOT_STARTED);
      throw new Error(DEVICE_NOT_STARTED);
    }
  }

  cancel(): void {
    if (this.#attempt) this.#end(this.#attempt);
  }

  dispose(): void {
    this.cancel();
  }

  async signOut(): Promise<void> {
    this.cancel();
    // Set before anything is awaited: a load or renewal that is under way finds the session gone
    // and drops its result.
    this.#session = null;
    this.#failure = undefined;
    await this.#write(() => this.#secrets.delete(SECRET_ID));
  }

  /** @param force renews them although they look fresh: the service refused them */
  async credentials({ force = false } = {}): Promise<ChatGptCredentials> {
    const session = await this.#load();
    if (!session) throw new ChatGptSignedOut(this.#failure);
    // After a renewal the tokens must be taken from the session anew, because it puts a new object
    // there.
    if (force || isStale(session.tokens, this.#clock.now())) await this.#renew(session);
    const { accessToken, accountId, installationId } = session.tokens;
    return { accessToken, accountId, installationId };
  }

  /** Takes the plan's usage from a reply of its service. */
  observe(headers: Headers): void {
    const limits = observedWindows(headers, this.#clock.now());
    // Replaces the limits as a whole. Replies that tell nothing, or that come after a sign-out,
    // are ignored.
    if (limits && this.#session) this.#session.limits = limits;
  }

  #begin(lifetimeMs: number, timedOut: string): Attempt {
    // There is one attempt at most. Ending the old one first also frees the port for the new one.
    this.cancel();
    this.#failure = undefined;
    const attempt: Attempt = { stop: new AbortController() };
    this.#attempt = attempt;
    void this.#clock
      .sleep(lifetimeMs, attempt.stop.signal)
      .then(() => this.#end(attempt, timedOut));
    return attempt;
  }

  /** Only the open attempt can end: a replaced one has nothing more to say. */
  #end(attempt: Attempt, failure?: string): void {
    if (this.#attempt !== attempt) return;
    // Cleared before the abort, so that whatever the abort sets off finds the attempt closed and
    // can't overwrite the failure.
    this.#attempt = undefined;
    this.#failure = failure;
    attempt.stop.abort();
  }

  async #pollDevice(attempt: Attempt, request: DeviceRequest): Promise<void> {
    const { signal } = attempt.stop;
    while (!signal.aborted) {
      const grant = await askForGrant(this.#fetch, request, signal);
      // An empty grant means that the person isn't done; a thrown error ends the polling and the
      // attempt with it.
      if (grant) return this.#redeem(attempt, grant, signal);
      await this.#clock.sleep(request.intervalMs, signal);
    }
  }

  async #redeem(attempt: Attempt, grant: Grant, signal?: AbortSignal): Promise<void> {
    const answer = await exchangeCode(this.#fetch, grant, signal);
    const known = await this.#load();
    // The exchange can outlast a cancel. From here to the end of the attempt nothing is awaited,
    // so no cancel can slip in between the check and the new session.
    attempt.stop.signal.throwIfAborted();
    // The installation keeps its id when someone signs in again; after a sign-out there is none to
    // keep, and a new one is made.
    const installationId = known?.tokens.installationId ?? randomUUID();
    const tokens = newTokens(answer, installationId, this.#clock.now());
    this.#session = { tokens, usageTriedAt: 0 };
    // Ends the attempt without a failure, and only after the check above, because ending it aborts
    // the same signal.
    this.#end(attempt);
    await this.#save(tokens);
  }

  /** One renewal for all who wait for it. */
  #renew(session: Session): Promise<void> {
    // Cleared when it settles, so that a later call can renew again, also after a failure.
    session.renewal ??= this.#renewOnce(session).finally(() => {
      session.renewal = undefined;
    });
    return session.renewal;
  }

  async #renewOnce(session: Session): Promise<void> {
    try {
      const answer = await renewTokens(this.#fetch, session.tokens.refreshToken);
      // Someone signed out or in while the request ran. This error isn't a `SignInRefused`, so it
      // passes the catch below without touching the new state.
      if (this.#session !== session) throw new ChatGptSignedOut();
      session.tokens = renewedTokens(session.tokens, answer, this.#clock.now());
      this.#failure = undefined;
      await this.#save(session.tokens);
    } catch (error) {
      // These statuses mean that the refresh token no longer counts. Others, such as 503, keep
      // session and secret for a later try.
      const isRefused = error instanceof SignInRefused && [400, 401, 403].includes(error.status);
      if (!isRefused) throw error;
      // A refusal of old tokens must not sign out a session that began in the meantime.
      if (this.#session === session) {
        this.#session = null;
        this.#failure = EXPIRED;
        await this.#write(() => this.#secrets.delete(SECRET_ID));
      }
      throw new ChatGptSignedOut(EXPIRED);
    }
  }

  async #refreshUsage(session: Session): Promise<void> {
    // After a try at second 100, a status at second 130 still shows the known usage, and one at
    // 131 asks again.
    if (this.#clock.now() - session.usageTriedAt > USAGE_TTL_MS) {
      session.usageRead ??= this.#readUsage(session)
        // The plan works as well without it.
        .catch(() => {})
        .finally(() => {
          session.usageRead = undefined;
        });
    }
    await session.usageRead;
  }

  async #readUsage(session: Session): Promise<void> {
    // Set before the request, so that a service that fails isn't asked again with each status.
    session.usageTriedAt = this.#clock.now();
    const { accessToken, accountId } = await this.credentials();
    const response = await this.#fetch(USAGE_URL, {
      headers: {
        authorization: `Bearer ${accessToken}`,
        "chatgpt-account-id": accountId,
        originator: "velmora",
        accept: "application/json",
        "user-agent": "Velmora",
      },
      signal: AbortSignal.timeout(USAGE_REQUEST_MS),
    });
    // Discards the unread body to free the connection, and leaves limits and plan as they were.
    if (!response.ok) return response.body?.cancel();
    const { limits, plan } = usageWindows(await response.json(), this.#clock.now());
    // A part that the answer lacks keeps its last known value.
    session.limits = limits ?? session.limits;
    session.plan = plan ?? session.plan;
  }

  async #load(): Promise<Session | null> {
    if (this.#session !== undefined) return this.#session;
    this.#reading ??= this.#read();
    const stored = await this.#reading;
    // Whoever signed in or out in the meantime knows better.
    if (this.#session === undefined) this.#session = stored;
    return this.#session;
  }

  async #read(): Promise<Session | null> {
    try {
      const stored = parseJson((await this.#secrets.get(SECRET_ID)) ?? "");
      // A stored value that doesn't fit the schema reads as signed out, with no failure to show.
      const tokens = ChatGptTokens.safeParse(stored).data;
      return tokens ? { tokens, usageTriedAt: 0 } : null;
    } catch (error) {
      // A store that can't be read counts as signed out too, but the status tells the reason.
      this.#failure = messageOf(error) || EXPIRED;
      return null;
    }
  }

  #save(tokens: ChatGptTokens): Promise<void> {
    const value = JSON.stringify(tokens);
    const secret = { id: SECRET_ID, label: "ChatGPT sign-in", kind: "token", value } as const;
    return this.#write(() => this.#secrets.set(secret));
  }

  /** In order, so that a slow write can't bring back what was deleted after it. */
  #write(task: () => unknown): Promise<void> {
    // Both outcomes end in nothing, so the chain never rejects and one failed write doesn't block
    // the next. Callers can't tell from this promise whether storing worked.
    this.#writes = this.#writes.then(task).then(
      () => {},
      // What can't be stored holds until the backend starts anew.
      () => {},
    );
    return this.#writes;
  }
}
