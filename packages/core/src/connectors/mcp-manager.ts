import type { Tool } from "@modelcontextprotocol/client";
import { type McpServerConfig, type McpServerStatus, mcpToolName } from "@velmora/protocol/mcp";
import { escapeTags } from "@velmora/protocol/tags";
import { type Clock, systemClock } from "../clock.ts";
import { cutText } from "../cut-text.ts";
import { Listeners } from "../listeners.ts";
import { messageOf } from "../message-of.ts";
import { loopbackCallback, OAUTH_CALLBACK_PATH } from "../providers/sign-in/loopback-callback.ts";
import type { AgentTool } from "../tools/agent-tool.ts";
import { type McpManagerDeps, oauthSecretId } from "./connector-deps.ts";
import { LogBook } from "./log-book.ts";
import { isReadOnly, ServerEntry } from "./server-entry.ts";
import { withShortMessages } from "./short-messages.ts";
import { saveCredentials } from "./sign-in/sign-in-credentials.ts";
import { type SignInStarter, SignIns, type WaitingSignIn } from "./sign-in/sign-ins.ts";

/** How long a turn waits for servers that are still connecting. */
const FIRST_USE_WAIT_MS = 10_000;
const MAX_DESCRIPTION_CHARS = 2048;
const MAX_ERROR_CHARS = 500;
const CLIENT_METADATA_PATH = "/oauth/client-metadata.json";

const EXPIRED =
  "This sign-in has expired or was used already. Start it again in Settings › Admin › Connectors.";
const NOT_YOU =
  "Finish signing in in the browser where you started it, signed in to Velmora as yourself.";

/**
 * The connections to the tool servers that people call connectors. Each is made when it is needed
 * and kept, and comes back by itself after a failure.
 */
export class McpManager {
  readonly #deps: McpManagerDeps;
  readonly #clock: Pick<Clock, "now" | "sleep">;
  readonly #changed = new Listeners<void>();
  readonly #logs = new LogBook();
  readonly #signIns: SignIns;
  /** Those for which a turn has waited in vain, since they were connected last. */
  readonly #waitedFor = new WeakSet<ServerEntry>();
  /** In the order of the configuration. */
  #entries = new Map<string, ServerEntry>();

  constructor(deps: McpManagerDeps) {
    this.#deps = { ...deps, fetch: withShortMessages(deps.fetch) };
    this.#clock = deps.clock ?? systemClock;
    this.#signIns = new SignIns(this.#clock);
    this.sync();
  }

  /** Something that `current` tells has changed. */
  onStatus(listener: () => void): () => void {
    return this.#changed.add(listener);
  }

  // ---- The servers ----

  /** Follows what the configuration says now. */
  sync(): void {
    const before = this.#entries;
    const configured = Object.entries(this.#deps.servers());
    let isChanged = false;
    const toConnect: ServerEntry[] = [];
    this.#entries = new Map(
      configured.map(([name, config]) => {
        const old = before.get(name);
        if (old && isSame(old.config, config)) return [name, old];
        isChanged = true;
        if (old && isSame(old.config, { ...config, disabledTools: old.config.disabledTools })) {
          old.switchTools(config);
          return [name, old];
        }
        if (old?.config.auth && old.config.url !== config.url) this.#forgetSignIn(name);
        const entry = this.#newEntry(name, config);
        if (old?.state === "ready" && entry.state === "idle") toConnect.push(entry);
        return [name, entry];
      }),
    );
    for (const [name, old] of before) {
      if (this.#entries.get(name) === old) continue;
      isChanged = true;
      void this.#shutdown(old);
    }
    for (const entry of toConnect) void entry.connect();
    if (isChanged) this.#publish();
  }

  /** Connects all of them anew, once they are needed. */
  restart(): void {
    for (const entry of this.#forgetAll()) void this.#shutdown(entry);
    this.sync();
  }

  async close(): Promise<void> {
    await Promise.all(this.#forgetAll().map((entry) => this.#shutdown(entry)));
  }

  /** Also starts connecting those that weren't tried yet, or failed a while ago. */
  status(): McpServerStatus[] {
    for (const entry of this.#entries.values()) void entry.ensure();
    return this.current();
  }

  /** The same, as they are. */
  current(): McpServerStatus[] {
    return [...this.#entries.values()].map((entry) => this.#statusOf(entry));
  }

  /** Connects it now; null when there is no such connector. */
  async test(name: string): Promise<McpServerStatus | null> {
    const entry = this.#entries.get(name);
    if (!entry) return null;
    await entry.test();
    return this.#statusOf(entry);
  }

  /** Connects those again that failed, for a reason that may be gone. */
  retry(): void {
    for (const entry of this.#entries.values()) entry.retry();
  }

  /** The newest lines of its log; null when there is no such connector. */
  logs(name: string): string[] | null {
    return this.#entries.has(name) ? this.#logs.of(name) : null;
  }

  // ---- Their tools ----

  /** Those of every connector that is ready, without the ones switched off. */
  async tools(off: readonly string[]): Promise<AgentTool[]> {
    const entries = [...this.#entries.values()].filter(({ name }) => !off.includes(name));
    const isOver = new AbortController();
    const patience = this.#clock.sleep(FIRST_USE_WAIT_MS, isOver.signal);
    const attempts = entries.map((entry) => {
      const attempt = entry.ensure();
      return this.#waitedFor.has(entry) ? null : attempt;
    });
    await Promise.race([Promise.all(attempts), patience]);
    isOver.abort();
    // One that never answers would hold up each message, for good.
    for (const entry of entries) {
      if (entry.state === "ready") this.#waitedFor.delete(entry);
      else this.#waitedFor.add(entry);
    }

    const tools = new Map<string, AgentTool>();
    for (const entry of entries) {
      if (entry.state !== "ready") continue;
      for (const tool of entry.tools) {
        const name = mcpToolName(entry.name, tool.name);
        // Different tools can end up with one name, under which models can call only one of them.
        const isOffered = !entry.config.disabledTools.includes(tool.name) && !tools.has(name);
        if (isOffered) tools.set(name, agentTool(name, entry, tool));
      }
    }
    return [...tools.values()];
  }

  // ---- Signing in ----

  /** Whether a browser that came back belongs to one of its sign-ins. */
  signingIn(state: string | null): boolean {
    return this.#signIns.owns(state);
  }

  /** Answers the page on which the person signs in. */
  async signIn(name: string, starter: SignInStarter): Promise<string> {
    const entry = this.#entries.get(name);
    if (!entry?.config.auth) throw new Error(`${name} doesn’t sign in with OAuth.`);
    this.cancelSignIn(name);
    const url = await entry.address();
    const { PendingSignIn } = await import("./sign-in/pending-sign-in.ts");
    const callback = await this.#callback(starter);
    const flow = new PendingSignIn({
      ...callback,
      url,
      missing: entry.missing,
      fetch: this.#deps.fetch,
      now: this.#clock.now,
    });
    try {
      const page = await flow.start();
      // Another one may have begun in the meantime.
      this.cancelSignIn(name);
      const signIn = { connector: name, flow, starter, close: callback.close };
      this.#signIns.add(signIn, () => this.cancelSignIn(name));
      this.#publish();
      return page;
    } catch (error) {
      callback.close?.();
      const message = signInFailure(entry, error);
      entry.signInFailed(message);
      throw new Error(message);
    }
  }

  cancelSignIn(name: string): void {
    if (this.#signIns.cancel(name)) this.#publish();
  }

  /**
   * Takes a browser's return from a sign-in and answers why it failed, or null.
   * @param userId who is signed in to that browser
   */
  async finishSignIn(params: URLSearchParams, userId: string | null): Promise<string | null> {
    const signIn = this.#signIns.take(params.get("state"));
    if (!signIn) return EXPIRED;
    this.#publish();
    const { starter, close } = signIn;
    try {
      const isOther = userId === null ? starter.browser : userId !== starter.userId;
      return isOther ? NOT_YOU : await this.#exchange(signIn, params);
    } finally {
      // Not before: the browser still waits for the page that tells the outcome.
      close?.();
    }
  }

  /** Forgets the sign-in, also of a connector that isn't configured any more. */
  async signOut(name: string): Promise<void> {
    this.cancelSignIn(name);
    const entry = this.#entries.get(name);
    if (entry) await entry.signOut(() => this.#forgetSignIn(name));
    else this.#forgetSignIn(name);
  }

  /** The tokens of one address must never go to another. */
  #forgetSignIn(name: string): void {
    this.#deps.secrets.delete(this.#secretId(name));
  }

  async #exchange(
    { connector, flow }: WaitingSignIn,
    params: URLSearchParams,
  ): Promise<string | null> {
    const entry = () => this.#entries.get(connector);
    try {
      const credentials = await flow.finish(params);
      const { secrets } = this.#deps;
      await saveCredentials(secrets, this.#secretId(connector), connector, credentials);
    } catch (error) {
      const message = signInFailure(entry(), error);
      entry()?.signInFailed(message);
      return message;
    }
    void entry()?.signedIn();
    return null;
  }

  /** Where the sign-in page sends the browser back to. */
  async #callback({ origin }: SignInStarter): Promise<{
    readonly redirectUrl: string;
    readonly metadataUrl?: string;
    readonly close?: () => void;
  }> {
    if (this.#deps.surface === "desktop") {
      return loopbackCallback((params) => this.finishSignIn(params, null));
    }
    if (!origin) throw new Error("This server doesn’t know the address to come back to.");
    const redirectUrl = origin + OAUTH_CALLBACK_PATH;
    if (!origin.startsWith("https:")) return { redirectUrl };
    return { redirectUrl, metadataUrl: origin + CLIENT_METADATA_PATH };
  }

  #secretId(name: string): string {
    return (this.#deps.signInSecret ?? oauthSecretId)(name);
  }

  // ---- The entries ----

  #newEntry(name: string, config: McpServerConfig): ServerEntry {
    return new ServerEntry(name, config, {
      ...this.#deps,
      log: (connector, line) => this.#logs.add(connector, line, this.#clock.now()),
      changed: () => this.#publish(),
    });
  }

  #forgetAll(): ServerEntry[] {
    const entries = [...this.#entries.values()];
    this.#entries = new Map();
    return entries;
  }

  #shutdown(entry: ServerEntry): Promise<void> {
    this.#signIns.cancel(entry.name);
    return entry.shutdown();
  }

  #statusOf(entry: ServerEntry): McpServerStatus {
    return entry.status(this.#signIns.has(entry.name));
  }

  #publish(): void {
    this.#changed.tell();
  }
}

const isSame = (one: McpServerConfig, other: McpServerConfig) =>
  JSON.stringify(one) === JSON.stringify(other);

function agentTool(name: string, entry: ServerEntry, tool: Tool): AgentTool {
  const description = tool.description ?? tool.title ?? "";
  const isLong = description.length > MAX_DESCRIPTION_CHARS;
  const shown = isLong ? `${cutText(description, MAX_DESCRIPTION_CHARS)}…` : description;
  return {
    name,
    description: escapeTags(shown),
    inputSchema: tool.inputSchema,
    readOnly: isReadOnly(tool),
    connector: entry.name,
    run: (input, context) => entry.call(tool.name, input, context),
  };
}

function signInFailure(entry: ServerEntry | undefined, error: unknown): string {
  const message = `Signing in failed: ${messageOf(error)}`;
  return cutText(entry ? entry.redact(message) : message, MAX_ERROR_CHARS);
}
