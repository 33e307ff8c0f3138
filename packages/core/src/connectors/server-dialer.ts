import {
  type Client,
  type ConnectOptions,
  InsufficientScopeError,
  type OAuthClientProvider,
  SdkError,
  SdkErrorCode,
  SdkHttpError,
  SSEClientTransport,
  StreamableHTTPClientTransport,
  type Transport,
} from "@modelcontextprotocol/client";
import { getDefaultEnvironment } from "@modelcontextprotocol/client/stdio";
import type { McpServerConfig } from "@velmora/protocol/mcp";
import { networkCode } from "../http/network-code.ts";
import { endedOnProbe } from "./line-transport.ts";
import { type ClientEvents, newClient } from "./new-client.ts";
import { programLine } from "./program-line.ts";
import { ProgramTransport } from "./program-transport.ts";
import type { ResolvedConfig } from "./resolve-config.ts";
import { withShortMessages } from "./short-messages.ts";
import type { SignInChallenge } from "./sign-in/sign-in-challenge.ts";

/** The time for each answer of the first exchange. */
const CONNECT_TIMEOUT_MS = 30_000;
/** How long a server may take to answer in the newer protocol. */
const PROBE_TIMEOUT_MS = 10_000;

/** Another way to a server than from this process. */
export type Way = { readonly transport: Transport } | { readonly fetch: typeof fetch };

export interface Errand {
  readonly name: string;
  readonly config: McpServerConfig;
  readonly resolved: ResolvedConfig;
  readonly log: (line: string) => void;
  /** Fires when nobody wants the connection any more. */
  readonly signal: AbortSignal;
}

export interface DialerDeps {
  /** Fills the references in a program's command line. */
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly fetch: typeof fetch;
  /** Asked before each connection. */
  readonly reach?: ((errand: Errand) => Promise<Way | undefined>) | undefined;
  readonly probeTimeoutMs?: number | undefined;
}

/** Connects to one server, and remembers how it wants to be spoken to. */
export class ServerDialer {
  readonly #deps: DialerDeps;
  readonly #events: ClientEvents;
  #speaksSse = false;
  #isLegacy = false;

  constructor(deps: DialerDeps, events: ClientEvents) {
    this.#deps = deps;
    this.#events = events;
  }

  /** Whether it turned out to understand only the oldest way over HTTP. */
  get speaksSse(): boolean {
    return this.#speaksSse;
  }

  /** Whether the connection is over for which a call failed. */
  isLost(failure: unknown): boolean {
    if (failure instanceof SdkError && failure.code === SdkErrorCode.ConnectionClosed) return true;
    const isNetworks = failure instanceof TypeError || networkCode(failure) !== undefined;
    return isNetworks || failure instanceof SdkHttpError;
  }

  /** What the sign-in would have to allow for what failed; undefined for other failures. */
  missingIn(failure: unknown): SignInChallenge | undefined {
    if (!(failure instanceof InsufficientScopeError)) return undefined;
    const { requiredScope: scope, resourceMetadataUrl } = failure;
    return { scope, resourceMetadataUrl };
  }

  async connect(errand: Errand, signIn: OAuthClientProvider | undefined): Promise<Client> {
    const client = await this.#open(errand, signIn);
    this.#isLegacy ||= client.getProtocolEra() === "legacy";
    return client;
  }

  async #open(errand: Errand, signIn: OAuthClientProvider | undefined): Promise<Client> {
    const way = await this.#deps.reach?.(errand);
    if (way && "transport" in way) return this.#connectProgram(way.transport, errand, signIn);
    if (errand.config.type === "stdio") {
      return this.#connectProgram(await this.#program(errand), errand, signIn);
    }
    return this.#connectHttp(way ? withShortMessages(way.fetch) : this.#deps.fetch, errand, signIn);
  }

  async #connectProgram(
    transport: Transport & { readonly failure?: string | undefined },
    errand: Errand,
    signIn: OAuthClientProvider | undefined,
  ): Promise<Client> {
    try {
      return await this.#negotiate(transport, errand.signal);
    } catch (error) {
      if (transport.failure) throw new Error(transport.failure, { cause: error });
      if (this.#isLegacy || !endedOnProbe(error)) throw error;
      errand.log(
        "It ended on the MCP 2026-07-28 probe: starting it again with the 2025 handshake.",
      );
      this.#isLegacy = true;
      return this.#open(errand, signIn);
    }
  }

  async #program({ config, resolved, log }: Errand): Promise<ProgramTransport> {
    const { env } = this.#deps;
    const line = await programLine(config.command ?? "", config.args, (name) => env[name]);
    return new ProgramTransport(
      { ...line, env: { ...getDefaultEnvironment(), ...resolved.env } },
      log,
    );
  }

  async #connectHttp(
    send: typeof fetch,
    { config, resolved, signal }: Errand,
    authProvider: OAuthClientProvider | undefined,
  ): Promise<Client> {
    const url = new URL(resolved.url);
    const options = { authProvider, fetch: withHeaders(send, url.origin, resolved.headers) };
    const overSse = () =>
      connectOver(newClient(this.#events), new SSEClientTransport(url, options), signal);
    if (config.type === "sse" || this.#speaksSse) return overSse();
    try {
      // Nobody is here to allow more: that takes a new sign-in.
      const http = { ...options, onInsufficientScope: "throw" } as const;
      return await this.#negotiate(new StreamableHTTPClientTransport(url, http), signal);
    } catch (error) {
      if (!isUnknownWay(error)) throw error;
      const client = await overSse().catch(() => {
        throw error;
      });
      this.#speaksSse = true;
      return client;
    }
  }

  #negotiate(transport: Transport, signal: AbortSignal): Promise<Client> {
    const prior = this.#isLegacy ? { prior: { kind: "legacy" } as const } : {};
    const { probeTimeoutMs = PROBE_TIMEOUT_MS } = this.#deps;
    return connectOver(newClient(this.#events, probeTimeoutMs), transport, signal, prior);
  }
}

async function connectOver(
  client: Client,
  transport: Transport,
  signal: AbortSignal,
  options: ConnectOptions = {},
): Promise<Client> {
  const giveUp = () => void transport.close().catch(() => {});
  signal.throwIfAborted();
  signal.addEventListener("abort", giveUp, { once: true });
  try {
    await client.connect(transport, { timeout: CONNECT_TIMEOUT_MS, ...options });
    return client;
  } catch (error) {
    await client.close().catch(() => {});
    throw error;
  } finally {
    signal.removeEventListener("abort", giveUp);
  }
}

/** Refusals of a server that only knows the older way; 401 and 403 are about the person. */
function isUnknownWay(error: unknown): boolean {
  if (!(error instanceof SdkHttpError)) return false;
  const { status } = error;
  return status >= 400 && status < 500 && status !== 401 && status !== 403;
}

/** Sends the headers to the server alone: they may hold keys, and a sign-in also asks other servers. */
function withHeaders(
  send: typeof fetch,
  origin: string,
  given: Readonly<Record<string, string>>,
): typeof fetch {
  return (input, init) => {
    const url = input instanceof Request ? input.url : input;
    if (new URL(url).origin !== origin) return send(input, init);
    const headers = new Headers(given);
    for (const [name, value] of new Headers(init?.headers)) headers.set(name, value);
    return send(input, { ...init, headers });
  };
}
