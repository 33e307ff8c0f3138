import { createHash, randomBytes } from "node:crypto";
import { SERVICES } from "@velmora/protocol/build";
import type { OpenRouterStatus, ProviderDraft } from "@velmora/protocol/rpc/contract/providers";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { type Clock, systemClock } from "../../clock.ts";
import { rec, str } from "../../loose-values.ts";
import { loopbackCallback, OAUTH_CALLBACK_PATH } from "./loopback-callback.ts";

const OPENROUTER_AUTH_URL = SERVICES.openRouter.signIn;
const OPENROUTER_KEYS_URL = `${SERVICES.openRouter.api}/v1/auth/keys`;
const CONNECT_MS = 10 * 60_000;
const EXCHANGE_MS = 30_000;

const DECLINED = "OpenRouter didn’t connect: access was declined.";
const EXPIRED =
  "This connection has expired or was used already. Start it again in Settings › Admin › Providers.";
const NOT_YOU =
  "Finish connecting in the browser where you started it, signed in to Velmora as yourself.";

const NOT_SECURE =
  "OpenRouter only comes back to an address with https. Open Velmora under one, or enter a key instead.";

export interface OpenRouterConnectDeps {
  readonly fetch: typeof fetch;
  readonly surface: "desktop" | "web";
  readonly save: (draft: ProviderDraft) => Promise<ProviderConfig>;
  readonly clock?: Pick<Clock, "now" | "sleep">;
}

export type KeylessDraft = Omit<ProviderDraft, "apiKey" | "apiKeyFromEnv">;

export interface Starter {
  readonly userId: string;
  /** Started in a web browser, which is then signed in when it comes back. */
  readonly browser: boolean;
  /** The address under which the starter reached this server. */
  readonly origin: string | null;
}

interface Flow {
  readonly state: string;
  readonly verifier: string;
  readonly draft: KeylessDraft;
  readonly starter: Starter;
  /** Fires once nobody may come back to the flow any more. */
  readonly over: AbortController;
  /** Stops listening for the browser on this computer. */
  close?: () => void;
  provider?: ProviderConfig;
  failure?: string | undefined;
}

/** Has OpenRouter make a key for a new provider, once the person agreed to it on OpenRouter's page. */
export class OpenRouterConnect {
  readonly #deps: OpenRouterConnectDeps;
  readonly #clock: Pick<Clock, "now" | "sleep">;
  /** The newest one, open or over: it alone is what the status tells of. */
  #flow: Flow | undefined;

  constructor(deps: OpenRouterConnectDeps) {
    this.#deps = deps;
    this.#clock = deps.clock ?? systemClock;
  }

  status(): OpenRouterStatus {
    const { provider, failure } = this.#flow ?? {};
    return {
      connecting: this.#open !== undefined,
      ...(provider && { provider }),
      ...(failure && { error: failure }),
    };
  }

  /** Whether a browser that came back to the address for all sign-ins belongs here. */
  owns(params: URLSearchParams): boolean {
    const flow = this.#open;
    return flow !== undefined && (answers(params, flow) || isDecline(params));
  }

  /** Answers the page to open. */
  async start(draft: KeylessDraft, starter: Starter): Promise<string> {
    this.cancel();
    const flow: Flow = {
      state: randomBytes(24).toString("base64url"),
      verifier: randomBytes(48).toString("base64url"),
      draft,
      starter,
      over: new AbortController(),
    };
    this.#flow = flow;
    let callbackUrl: string;
    try {
      callbackUrl = await this.#callbackUrl(flow);
    } catch (error) {
      end(flow);
      throw error;
    }
    const { signal } = flow.over;
    void this.#clock.sleep(CONNECT_MS, signal).then(() => {
      if (!signal.aborted) end(flow, "Connecting timed out. Start it again.");
    });
    const query = new URLSearchParams({
      callback_url: callbackUrl,
      code_challenge: createHash("sha256").update(flow.verifier).digest("base64url"),
      code_challenge_method: "S256",
      key_label: "Velmora",
      state: flow.state,
    });
    return `${OPENROUTER_AUTH_URL}?${query}`;
  }

  cancel(): void {
    if (this.#open) end(this.#open);
  }

  /**
   * Takes the browser's return and answers why connecting failed, or null.
   * @param userId who is signed in to the browser that came back
   * @param loopback whether it came back to this computer, to the flow's own address
   */
  async finish(
    params: URLSearchParams,
    userId: string | null,
    loopback: boolean,
  ): Promise<string | null> {
    const flow = this.#open;
    if (flow && isDecline(params)) {
      // On the address for all sign-ins anybody could say so.
      if (loopback) end(flow, DECLINED);
      return DECLINED;
    }
    const code = params.get("code");
    if (!flow || !code || !answers(params, flow)) return EXPIRED;
    const { starter, draft, verifier } = flow;
    if (userId === null ? starter.browser : userId !== starter.userId) return NOT_YOU;
    // First of all, so that nobody can come back with the same code.
    flow.over.abort();
    try {
      const apiKey = await this.#exchange(code, verifier);
      flow.provider = await this.#deps.save({ ...draft, apiKey });
      return null;
    } catch (error) {
      const message = error instanceof Error && error.message;
      flow.failure = message || "Connecting to OpenRouter failed.";
      return flow.failure;
    } finally {
      // Not before: the browser still waits for the page that tells the outcome.
      flow.close?.();
    }
  }

  get #open(): Flow | undefined {
    return this.#flow?.over.signal.aborted ? undefined : this.#flow;
  }

  async #callbackUrl(flow: Flow): Promise<string> {
    const { origin } = flow.starter;
    if (this.#deps.surface !== "desktop") {
      if (!origin) throw new Error("This server doesn’t know the address to come back to.");
      if (!isTrustworthy(origin)) throw new Error(NOT_SECURE);
      return origin + OAUTH_CALLBACK_PATH;
    }
    const { redirectUrl, close } = await loopbackCallback((params) =>
      this.finish(params, null, true),
    );
    flow.close = close;
    flow.over.signal.throwIfAborted();
    return redirectUrl;
  }

  async #exchange(code: string, verifier: string): Promise<string> {
    const response = await this.#deps.fetch(OPENROUTER_KEYS_URL, {
      method: "POST",
      headers: { "content-type": "application/json", accept: "application/json" },
      body: JSON.stringify({ code, code_verifier: verifier, code_challenge_method: "S256" }),
      signal: AbortSignal.timeout(EXCHANGE_MS),
    });
    const answer = rec(await response.json().catch(() => undefined));
    if (!response.ok) {
      const message = str(rec(answer.error).message);
      const reason = message === undefined ? response.status : `${response.status}: ${message}`;
      throw new Error(`OpenRouter refused the connection (${reason}).`);
    }
    const key = str(answer.key);
    if (!key) throw new Error("OpenRouter answered without a key.");
    return key;
  }
}

/** OpenRouter may leave out the state. The code is good only for the one who began. */
const answers = (params: URLSearchParams, { state }: Flow) =>
  (params.get("state") ?? state) === state && params.has("code");

/** OpenRouter sends nobody back to any other address. */
function isTrustworthy(origin: string): boolean {
  const url = URL.parse(origin);
  return (
    url?.protocol === "https:" || /^(?:localhost|127\.0\.0\.1|\[::1\])$/.test(url?.hostname ?? "")
  );
}

/** OpenRouter sends nothing at all back when the person declines. */
const isDecline = (params: URLSearchParams) => !params.has("state") && !params.has("code");

function end(flow: Flow, failure?: string): void {
  flow.failure = failure;
  flow.over.abort();
  flow.close?.();
}
