import type {
  CallToolResult,
  Client,
  ElicitRequestURLParams,
  Tool,
} from "@modelcontextprotocol/client";
import type { McpServerConfig, McpServerStatus } from "@velmora/protocol/mcp";
import { type Clock, systemClock } from "../clock.ts";
import { cutText } from "../cut-text.ts";
import { networkFailure } from "../http/network-code.ts";
import { arr, rec, str } from "../loose-values.ts";
import { messageOf } from "../message-of.ts";
import { type ToolCallContext, type ToolOutput, textOutput } from "../tools/agent-tool.ts";
import { askPerson } from "./ask-person.ts";
import { type McpManagerDeps, oauthSecretId } from "./connector-deps.ts";
import { maskSecrets } from "./mask-secrets.ts";
import type { ClientEvents } from "./new-client.ts";
import { type Resolution, resolveConfig } from "./resolve-config.ts";
import { outsideCalls, RunningCall, RunningCalls } from "./running-calls.ts";
import type { ServerDialer } from "./server-dialer.ts";
import type { SignInChallenge } from "./sign-in/sign-in-challenge.ts";
import { loadCredentials } from "./sign-in/sign-in-credentials.ts";
import type { StoredSignIn } from "./sign-in/stored-sign-in.ts";
import { toOutput } from "./tool-output.ts";

const DEFAULT_CALL_TIMEOUT_MS = 60_000;
const MAX_RETRY_MS = 60_000;
const RECHECK_MS = 5000;
const MAX_ERROR_CHARS = 500;
/** A server decides how long its lines are. */
const MAX_LINE_CHARS = 10_000;
/** The client's own limit for a call, which is never to end one. */
const NO_SDK_TIMEOUT = 2 ** 31 - 1;

const PROGRAM_ON_SERVER =
  "This server runs a program on this machine (stdio), which only the desktop app does. Use its HTTP endpoint instead.";

/** Somebody has to sign in before the server can be used. */
class SignInNeeded extends Error {
  constructor() {
    super("Not signed in.");
  }
}

export interface ServerEntryDeps extends McpManagerDeps {
  /** Keeps a line of the connector's log. */
  readonly log: (name: string, line: string) => void;
  /** Something that the status tells of has changed. */
  readonly changed: () => void;
}

/** One configured server: its connection, which comes back by itself, and its tools. */
export class ServerEntry {
  readonly name: string;
  readonly #deps: ServerEntryDeps;
  readonly #clock: Pick<Clock, "now" | "sleep">;
  readonly #calls = new RunningCalls();
  readonly #closed = new AbortController();
  #config: McpServerConfig;
  #state: McpServerStatus["state"] | "idle" = "idle";
  #error: string | undefined;
  #dialer: ServerDialer | undefined;
  #client: Client | undefined;
  /** As the server listed them last, also while it is away. */
  #tools: readonly Tool[] = [];
  #era: McpServerStatus["protocolEra"];
  #connecting: Promise<void> | undefined;
  #attemptedAt = 0;
  #failures = 0;
  #retry: AbortController | undefined;
  #secrets: readonly string[] = [];
  #signIn: StoredSignIn | undefined;
  #needsSignIn = false;
  #missing: SignInChallenge | undefined;

  constructor(name: string, config: McpServerConfig, deps: ServerEntryDeps) {
    this.name = name;
    this.#config = config;
    this.#deps = deps;
    this.#clock = deps.clock ?? systemClock;
    if (!config.enabled) this.#state = "disabled";
    else if (!this.startable) {
      this.#state = "error";
      this.#error = PROGRAM_ON_SERVER;
    }
  }

  get config(): McpServerConfig {
    return this.#config;
  }

  get state(): McpServerStatus["state"] | "idle" {
    return this.#state;
  }

  get tools(): readonly Tool[] {
    return this.#tools;
  }

  /** What a sign-in has to allow besides what this one does. */
  get missing(): SignInChallenge | undefined {
    return this.#missing;
  }

  get startable(): boolean {
    const { startable, surface } = this.#deps;
    if (!this.#config.enabled) return false;
    return startable?.(this.#config) ?? (this.#config.type !== "stdio" || surface === "desktop");
  }

  /** Takes a configuration that differs in the switched-off tools alone. */
  switchTools(config: McpServerConfig): void {
    this.#config = config;
  }

  status(isSigningIn: boolean): McpServerStatus {
    const { type, disabledTools } = this.#config;
    const hasError = this.#state === "error" && this.#error;
    const signIn = isSigningIn ? "waiting" : this.#needsSignIn && "needed";
    return {
      name: this.name,
      type,
      state: this.#state === "idle" ? "connecting" : this.#state,
      ...(hasError && { error: hasError }),
      tools: this.#tools.map((tool) => ({
        name: tool.name,
        description: tool.description ?? "",
        readOnly: isReadOnly(tool),
        enabled: !disabledTools.includes(tool.name),
      })),
      ...(this.#era && { protocolEra: this.#era }),
      ...(signIn && { signIn }),
    };
  }

  // ---- The connection ----

  /** Connects it if it was never tried, or if it failed a while ago. */
  async ensure(): Promise<void> {
    const isRecent = this.#clock.now() - this.#attemptedAt < RECHECK_MS;
    const failed = this.#state === "error" && !this.#needsSignIn && this.startable && !isRecent;
    if (this.#state === "idle" || failed) return this.connect();
    return this.#connecting;
  }

  /** Connects it now, whatever went wrong before. */
  async test(): Promise<void> {
    if (!this.startable) return;
    this.#failures = 0;
    await this.connect();
  }

  /** What it failed for may be over. */
  retry(): void {
    if (this.#state !== "error" || this.#needsSignIn || this.#connecting) return;
    void this.test();
  }

  /** Never fails: the state tells how it went. */
  connect(): Promise<void> {
    if (this.#connecting) return this.#connecting;
    this.#retry?.abort();
    this.#attemptedAt = this.#clock.now();
    this.#state = "connecting";
    const attempt = this.#attempt();
    this.#connecting = attempt;
    this.#deps.changed();
    return attempt;
  }

  async #attempt(): Promise<void> {
    try {
      // Also lets `connect` return before anything is told.
      await outsideCalls(() => this.#open());
      this.#connecting = undefined;
      if (!this.#closed.signal.aborted) this.#connected();
    } catch (error) {
      this.#connecting = undefined;
      this.#missing = this.#dialer?.missingIn(error) ?? this.#missing;
      const needsSignIn =
        error instanceof SignInNeeded ||
        this.#signIn?.signedOut === true ||
        this.#dialer?.missingIn(error) !== undefined;
      this.#failed(this.#connectFailure(error), needsSignIn);
    }
  }

  async #open(): Promise<void> {
    this.#signIn?.close();
    await this.#dropClient();
    const resolved = await this.#resolve();
    const signIn = this.#config.auth ? await this.#storedSignIn(resolved.url) : undefined;
    this.#signIn = signIn;
    const { signal } = this.#closed;
    const errand = {
      name: this.name,
      config: this.#config,
      resolved,
      log: (line: string) => this.#note(line),
      signal,
    };
    const client = await (await this.#loadDialer()).connect(errand, signIn);
    if (signal.aborted) {
      await client.close().catch(() => {});
      return;
    }
    this.#client = client;
    this.#era = client.getProtocolEra();
    const { tools } = await client.listTools();
    // Until now, its end was for this attempt to tell.
    if (!client.transport) throw new Error("The connection closed.");
    this.#tools = this.#offered(tools);
  }

  /** The library behind it is large, and many backends start without a connector. */
  async #loadDialer(): Promise<ServerDialer> {
    const { ServerDialer } = await import("./server-dialer.ts");
    this.#dialer ??= new ServerDialer(this.#deps, this.#events);
    return this.#dialer;
  }

  #connected(): void {
    const client = this.#client;
    this.#state = "ready";
    this.#error = undefined;
    this.#needsSignIn = false;
    this.#failures = 0;
    const sse = this.#dialer?.speaksSse ? ", SSE" : "";
    this.#note(`Connected (${this.#era ?? "modern"} protocol${sse}), ${this.#tools.length} tools.`);
    void client?.autoOpenedSubscription?.closed.then((cause) => {
      if (cause !== "local") this.#dropped(client, "The server ended the connection.");
    });
    this.#deps.changed();
  }

  /** Fills the references of the configuration. What is found stays hidden from now on. */
  async #resolve(): Promise<Resolution> {
    const resolved = await resolveConfig(this.#config, this.#deps);
    this.#secrets = resolved.secrets;
    if (resolved.failure) throw new Error(resolved.failure);
    return resolved;
  }

  /** The address to sign in to. */
  async address(): Promise<string> {
    return (await this.#resolve()).url;
  }

  async #storedSignIn(url: string): Promise<StoredSignIn> {
    const { secrets, fetch } = this.#deps;
    const { secretId } = this;
    const credentials = await loadCredentials(secrets, secretId);
    if (!credentials) throw new SignInNeeded();
    const { now } = this.#clock;
    const { StoredSignIn } = await import("./sign-in/stored-sign-in.ts");
    return new StoredSignIn(
      { secrets, secretId, connector: this.name, url, fetch, now },
      credentials,
    );
  }

  get secretId(): string {
    return (this.#deps.signInSecret ?? oauthSecretId)(this.name);
  }

  /** A connection that isn't the current one any more has nothing to tell. */
  #dropped(client: Client, reason: string): void {
    if (client === this.#client && !this.#connecting) this.#failed(reason, false);
  }

  #failed(reason: string, needsSignIn: boolean): void {
    if (this.#closed.signal.aborted) return;
    const message = cutText(this.redact(reason), MAX_ERROR_CHARS);
    void this.#dropClient();
    this.#state = "error";
    this.#error = needsSignIn ? undefined : message;
    this.#needsSignIn = needsSignIn;
    this.#note(message, !needsSignIn);
    this.#retry?.abort();
    if (!needsSignIn) this.#retryLater();
    this.#deps.changed();
  }

  #retryLater(): void {
    const wait = Math.min(1000 * 2 ** this.#failures, MAX_RETRY_MS);
    this.#failures += 1;
    const retry = new AbortController();
    this.#retry = retry;
    void this.#clock.sleep(wait, retry.signal).then(() => {
      if (!retry.signal.aborted) void this.connect();
    });
  }

  async #dropClient(): Promise<void> {
    const client = this.#client;
    this.#client = undefined;
    await client?.close().catch(() => {});
  }

  #connectFailure(error: unknown): string {
    const phrase = networkFailure(error);
    const url = this.#config.type === "stdio" ? null : URL.parse(this.#config.url ?? "");
    if (!phrase || !url) return messageOf(error);
    const hint = this.#deps.unreachable?.(url.hostname.replace(/^\[(.*)\]$/, "$1"));
    return `Can't reach ${url.host}: ${phrase}.${hint ? ` ${hint}` : ""}`;
  }

  async shutdown(): Promise<void> {
    this.#closed.abort();
    this.#retry?.abort();
    this.#signIn?.close();
    await this.#dropClient();
  }

  // ---- Signing in ----

  /** Somebody has signed in to it. */
  async signedIn(): Promise<void> {
    // An attempt that began before knows nothing of the sign-in.
    await this.#connecting;
    this.#needsSignIn = false;
    this.#missing = undefined;
    await this.test();
  }

  signInFailed(message: string): void {
    this.#error = message;
    this.#note(message, true);
    this.#deps.changed();
  }

  /** @param forget deletes what is kept of the sign-in */
  async signOut(forget: () => void): Promise<void> {
    // Its outcome would take the place of this one.
    await this.#connecting;
    this.#signIn?.close();
    forget();
    if (this.#config.auth && this.startable) this.#failed(new SignInNeeded().message, true);
  }

  // ---- Its log ----

  /** Hides the connector's secrets in a text. */
  redact(text: string): string {
    return maskSecrets(text, [...(this.#signIn?.values ?? []), ...this.#secrets]);
  }

  #note(text: string, isError = false): void {
    const line = cutText(this.redact(text), MAX_LINE_CHARS);
    const { log, logger } = this.#deps;
    log(this.name, line);
    if (isError) logger.error(`MCP server ${this.name}: ${line}`);
    else logger.info(`mcp ${this.name}: ${line}`);
  }

  // ---- Its tools ----

  async call(tool: string, input: unknown, context: ToolCallContext): Promise<ToolOutput> {
    if (!this.#client) await this.#connecting;
    const client = this.#client;
    if (!client) {
      const reason = this.#error ? `: ${this.#error}` : ".";
      return textOutput(`The ${this.name} connector is not connected${reason}`, true);
    }
    const timeoutMs = this.#deps.callTimeoutMs ?? DEFAULT_CALL_TIMEOUT_MS;
    const call = new RunningCall(context, timeoutMs, this.#clock);
    const output = (result: CallToolResult) =>
      toOutput(result, this.#deps.blobs, (text) => this.redact(text));
    try {
      const result = await this.#calls.run(call, context.signal, async (signal) => {
        const attempt = () =>
          client.callTool(
            { name: tool, arguments: asArguments(input) },
            { signal, timeout: NO_SDK_TIMEOUT },
          );
        try {
          return await attempt();
        } catch (error) {
          const pages = pagesToOpen(error);
          if (pages.length === 0 || !(await this.#opened(call, pages))) throw error;
          return attempt();
        }
      });
      return await output(result);
    } catch (error) {
      if (call.timedOut) {
        const seconds = timeoutMs / 1000;
        const text = `The tool did not finish within ${seconds} seconds and was cancelled.`;
        return textOutput(text, true);
      }
      if (context.signal.aborted) return textOutput("The call was cancelled.", true);
      const text = this.#callFailure(client, error);
      return output({ content: [{ type: "text", text }], isError: true });
    }
  }

  /** Whether the person agreed to open all of them. */
  async #opened(call: RunningCall, pages: readonly PageToOpen[]): Promise<boolean> {
    for (const page of pages) {
      const request = { ...page, message: this.redact(page.message) };
      const question = { server: this.name, request, signal: call.signal };
      const { action } = await askPerson(call, question, this.#deps.elicit);
      if (action !== "accept") return false;
    }
    return true;
  }

  #callFailure(client: Client, error: unknown): string {
    const missing = this.#dialer?.missingIn(error);
    if (missing && client === this.#client) {
      // Its other tools may well be allowed.
      this.#missing = missing;
      this.#needsSignIn = true;
      this.#deps.changed();
      return `The sign-in of the ${this.name} connector doesn't allow this. An admin needs to sign in to it again in Settings › Admin › Connectors.`;
    }
    if (this.#signIn?.signedOut && client === this.#client) {
      this.#failed(new SignInNeeded().message, true);
      return `The ${this.name} connector is signed out. An admin needs to sign in to it again in Settings › Admin › Connectors.`;
    }
    const message = messageOf(error);
    if (this.#dialer?.isLost(error)) this.#dropped(client, message);
    return message;
  }

  /** Without its own key, which a server may repeat to everybody who reads of its tools. */
  #offered(tools: readonly Tool[]): Tool[] {
    const masked = (text: string | undefined) => text && this.redact(text);
    return tools.filter(isCallable).map((tool) => ({
      ...tool,
      title: masked(tool.title),
      description: masked(tool.description),
    }));
  }

  readonly #events: ClientEvents = {
    onTools: (client, tools) => {
      if (client !== this.#client) return;
      this.#tools = this.#offered(tools);
      this.#deps.changed();
    },
    onToolsFailed: (client, error) => {
      if (client !== this.#client) return;
      this.#note(`Refreshing its tools failed: ${error.message}`, true);
      this.#deps.changed();
    },
    onElicit: async (asked, signal) => {
      const call = this.#calls.asking();
      if (!call) return { action: "decline" };
      const request = { ...asked, message: this.redact(asked.message) };
      return askPerson(call, { server: this.name, request, signal }, this.#deps.elicit);
    },
    onClose: (client) => this.#dropped(client, "The connection closed."),
  };
}

/** Some tools run only as tasks, which somebody has to come back for. */
const isCallable = ({ execution }: Tool) => execution?.taskSupport !== "required";

type PageToOpen = ElicitRequestURLParams;

/** The code with which a server refuses a call until the person has been to a page of its own. */
const PAGE_FIRST = -32042;

function pagesToOpen(error: unknown): PageToOpen[] {
  const { code, data } = rec(error);
  if (code !== PAGE_FIRST) return [];
  return arr(rec(data).elicitations).flatMap((entry) => {
    const { url, message, elicitationId } = rec(entry);
    if (typeof url !== "string") return [];
    return {
      ...{ mode: "url", url, message: str(message) ?? "" },
      elicitationId: str(elicitationId) ?? "",
    };
  });
}

export const isReadOnly = (tool: Tool) => tool.annotations?.readOnlyHint === true;

/** What a model sends for a tool is checked by the server. */
function asArguments(input: unknown): Record<string, unknown> {
  return typeof input === "object" && input !== null ? { ...input } : {};
}
