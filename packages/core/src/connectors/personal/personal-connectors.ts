/*
 * Saves, runs and signs in to people's own connectors, with one ConnectorOwner per person in
 * memory, made when first needed. A change checks the input, stores the values and the list, and
 * then syncs, which reads both again and hands them to the owner. Whatever asks for a status,
 * tools, logs or a sign-in goes through that owner's manager. Two queues keep the steps of one
 * person in order, one for changes and one for loading; a load must never wait for a change, since
 * changes wait for loads.
 */
import { randomBytes } from "node:crypto";
import { UNSAFE_CONNECTOR_ENV } from "@velmora/protocol/device-lending";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import {
  type McpServerConfig,
  type McpServerStatus,
  PersonalConnector,
  type PersonalConnectorInput,
  type PersonalConnectorView,
} from "@velmora/protocol/mcp";
import { resolvePublicHost } from "../../http/address-guard.ts";
import { Listeners } from "../../listeners.ts";
import type { AgentTool } from "../../tools/agent-tool.ts";
import type { PublicHost } from "../guarded-fetch.ts";
import type { McpManager } from "../mcp-manager.ts";
import type { SignInStarter } from "../sign-in/sign-ins.ts";
import {
  ConnectorOwner,
  type ConnectorOwnerDeps,
  type Running,
  signInId,
} from "./connector-owner.ts";
import { ConnectorValues } from "./connector-values.ts";
import { PersonalConnectorError } from "./personal-connector-error.ts";

const PERSONAL_CONNECTOR_LIMIT = 50;

/**
 * `publicHost` may be left out here, unlike in an owner's own dependencies; the constructor fills
 * it in.
 */
export interface PersonalConnectorsDeps extends Omit<ConnectorOwnerDeps, "publicHost"> {
  readonly connectors: (userId: string) => readonly PersonalConnector[];
  readonly saveConnectors: (userId: string, list: readonly PersonalConnector[]) => void;
  /** Those of everybody, whose names are taken. */
  readonly shared: () => Readonly<Record<string, McpServerConfig>>;
  /** Which hosts count as public. */
  readonly publicHost?: PublicHost | undefined;
}

/** The connectors that people on a server add for themselves. Nobody else sees or uses them. */
export class PersonalConnectors {
  readonly #deps: PersonalConnectorsDeps;
  readonly #publicHost: PublicHost;
  readonly #values: ConnectorValues;
  readonly #changed = new Listeners<string>();
  /** Those whose connectors were asked for. */
  readonly #owners = new Map<string, ConnectorOwner>();
  /**
   * A change reads the list, waits for secrets and writes the list back. Two at once for one
   * person would start from the same list, and the later would drop what the earlier added.
   */
  readonly #edits = new KeyedQueue<string>();
  /**
   * Apart from #edits because save() and remove() wait for a sync within their turn. In one shared
   * queue that sync would wait for the very change that waits for it.
   */
  readonly #loads = new KeyedQueue<string>();

  constructor(deps: PersonalConnectorsDeps) {
    this.#deps = deps;
    this.#publicHost = deps.publicHost ?? ((host) => resolvePublicHost(host, false));
    this.#values = new ConnectorValues(deps.secrets);
  }

  /** Tells whose connectors have changed. */
  onStatus(listener: (userId: string) => void): () => void {
    return this.#changed.add(listener);
  }

  // ---- What a person keeps ----

  list(userId: string): PersonalConnectorView[] {
    const shared = this.#deps.shared();
    return this.#deps
      .connectors(userId)
      .map((connector) => ({ connector, clash: Object.hasOwn(shared, connector.name) }));
  }

  /** @param create keeps the id that is given, which must be new */
  save(userId: string, input: PersonalConnectorInput, create = false): Promise<PersonalConnector> {
    return this.#edits.run(userId, async () => {
      const before = this.#deps.connectors(userId);
      const saved = before.find(({ id }) => id === input.id);
      this.#check(before, saved, input, create);
      // A saved connector keeps its id, `create` takes the given one, and otherwise 8 random bytes
      // make 16 hex digits.
      const connector = connectorOf(input, saved?.id ?? input.id ?? randomBytes(8).toString("hex"));
      // Before the list is written: if the secret can't be stored, the save fails and the list
      // stays as it was.
      await this.#values.save(userId, connector, input);
      // The sign-in is kept under the connector's name, so it is the old name that is forgotten.
      // This comes before the sync, while a running owner still knows that name and can sign out
      // through its manager.
      if (saved?.auth && !isSameSignIn(saved, connector)) {
        await this.#forgetSignIn(userId, saved.name);
      }
      // A changed connector keeps its place in the list; a new one goes to the end.
      const list = saved
        ? before.map((each) => (each === saved ? connector : each))
        : [...before, connector];
      this.#deps.saveConnectors(userId, list);
      await this.sync(userId);
      return connector;
    });
  }

  remove(userId: string, id: string): Promise<void> {
    return this.#edits.run(userId, async () => {
      const before = this.#deps.connectors(userId);
      const removed = before.find((connector) => connector.id === id);
      // Removing what is already gone is no error.
      if (!removed) return;
      this.#deps.saveConnectors(
        userId,
        before.filter((connector) => connector !== removed),
      );
      this.#values.remove(userId, id);
      await this.#forgetSignIn(userId, removed.name);
      await this.sync(userId);
    });
  }

  /**
   * Throws the first reason against saving. `saved` is undefined for a new connector, and an id
   * that matches nothing is then accepted only with `create`. It runs within the person's turn in
   * #edits, so the list can't change between this check and the write.
   */
  #check(
    list: readonly PersonalConnector[],
    saved: PersonalConnector | undefined,
    { id, name, type, url, env }: PersonalConnectorInput,
    create: boolean,
  ): void {
    const refuse = (message: string, code: PersonalConnectorError["code"] = "invalid_request") => {
      throw new PersonalConnectorError(code, message);
    };
    if (id !== undefined && !saved && !create) {
      refuse("That connector no longer exists.", "not_found");
    }
    if (saved && create) refuse("That connector exists already.");
    // Only new ones count: with 50 saved, a 51st is refused but each of the 50 can still be
    // changed.
    if (!saved && list.length >= PERSONAL_CONNECTOR_LIMIT) {
      refuse(`You can have up to ${PERSONAL_CONNECTOR_LIMIT} connectors.`, "limit");
    }
    // Leaves out the connector that is being changed, so that it may keep its own name.
    if (list.some((other) => other !== saved && other.name === name)) {
      refuse(`You have a connector called ${name} already.`);
    }
    if (Object.hasOwn(this.#deps.shared(), name)) {
      refuse(`An admin's connector is called ${name}: choose another name.`);
    }
    // Names are checked for every type, even though connectorOf() drops the variables of web
    // connectors.
    const unsafe = Object.keys(env).find((variable) => UNSAFE_CONNECTOR_ENV.test(variable));
    if (unsafe) refuse(`A connector can't set ${unsafe}: it changes which programs run.`);
    // URL.parse gives null for what isn't a URL, so a missing or malformed address fails here just
    // as ftp: does.
    const isWeb = /^https?:$/.test(URL.parse(url ?? "")?.protocol ?? "");
    if (type !== "stdio" && !isWeb) refuse("Use an http or https URL.");
  }

  // ---- What runs ----

  /** Also starts connecting those that weren't tried yet. */
  async status(userId: string): Promise<McpServerStatus[]> {
    const owner = await this.#owner(userId);
    // Called for its effect alone. The result comes from current(), which adds what the person is
    // shown, such as the computer in use.
    owner?.manager.status();
    return this.current(userId);
  }

  /** The same, from what is known now. */
  current(userId: string): McpServerStatus[] {
    return this.#owners.get(userId)?.statuses() ?? [];
  }

  async tools(userId: string, off: readonly string[]): Promise<AgentTool[]> {
    const owner = await this.#owner(userId);
    return owner ? owner.manager.tools(off) : [];
  }

  async test(userId: string, id: string): Promise<McpServerStatus> {
    const { owner, name } = await this.#running(userId, id);
    const status = await owner.manager.test(name);
    if (!status) throw notRunning();
    return owner.shown(status);
  }

  async logs(userId: string, id: string): Promise<string[]> {
    const { owner, name } = await this.#running(userId, id);
    return owner.manager.logs(name) ?? [];
  }

  // ---- Signing in ----

  async signIn(userId: string, id: string, starter: SignInStarter): Promise<string> {
    const { owner, name } = await this.#running(userId, id);
    return owner.manager.signIn(name, starter);
  }

  /** Whether a browser that came back from a sign-in belongs to one of them. */
  owns(params: URLSearchParams): boolean {
    return this.#signingIn(params) !== undefined;
  }

  /**
   * Resolves to null when the sign-in worked, and otherwise to a sentence for the person.
   */
  async finishSignIn(params: URLSearchParams, userId: string | null): Promise<string | null> {
    const manager = this.#signingIn(params);
    if (!manager) return "This sign-in has expired or was used already.";
    return manager.finishSignIn(params, userId);
  }

  /**
   * Only owners in memory are searched, so a sign-in that was under way is lost with its owner.
   */
  #signingIn(params: URLSearchParams): McpManager | undefined {
    const state = params.get("state");
    return [...this.#owners.values()].find(({ manager }) => manager.signingIn(state))?.manager;
  }

  async #forgetSignIn(userId: string, name: string): Promise<void> {
    const owner = this.#owners.get(userId);
    // The manager signs out only what it runs. If the person isn't loaded, or an admin's connector
    // has the name, the secret is deleted directly.
    if (owner?.has(name)) await owner.manager.signOut(name);
    else this.#deps.secrets.delete(signInId(userId, name));
  }

  // ---- What changes around them ----

  /** One of the person's devices came, went or lends something else. */
  devicesChanged(userId: string): void {
    // People who aren't loaded need nothing here: their connectors start from the current state
    // when they are asked for.
    this.#owners.get(userId)?.manager.retry();
  }

  /** An admin's connector came or went, and its name with it. */
  sharedChanged(): void {
    // Covers just the people in memory, since others see the shared names when they are loaded.
    // One person's failed load must not disturb the rest.
    for (const userId of this.#owners.keys()) this.sync(userId).catch(() => {});
  }

  /** Follows what the person has saved. */
  async sync(userId: string): Promise<void> {
    // Unlike #owner(), this loads anew even when the owner is known.
    await this.#loads.run(userId, () => this.#load(userId));
  }

  async close(): Promise<void> {
    const owners = [...this.#owners.values()];
    // Emptied first, so that what the managers report while closing is no longer passed on to
    // listeners.
    this.#owners.clear();
    await Promise.all(owners.map(({ manager }) => manager.close()));
  }

  async #running(userId: string, id: string): Promise<{ owner: ConnectorOwner; name: string }> {
    const owner = await this.#owner(userId);
    const name = owner?.nameOf(id);
    if (!owner || name === undefined) throw notRunning();
    return { owner, name };
  }

  async #owner(userId: string): Promise<ConnectorOwner | undefined> {
    const known = () => this.#owners.get(userId);
    // Looks again once its turn comes, because a load that was ahead in the queue may have made
    // the owner meanwhile.
    return known() ?? this.#loads.run(userId, async () => known() ?? this.#load(userId));
  }

  /**
   * Call it only within #loads. It waits for secrets between looking up the owner and storing a
   * new one, so two at once could make two owners for one person.
   */
  async #load(userId: string): Promise<ConnectorOwner | undefined> {
    const connectors = this.#deps.connectors(userId);
    const known = this.#owners.get(userId);
    if (connectors.length === 0) {
      if (!known) return undefined;
      // With the last connector gone the owner goes too. It leaves the map before it closes, so
      // its listener stays quiet and the change is told once, below.
      this.#owners.delete(userId);
      void known.manager.close();
      this.#changed.tell(userId);
      return undefined;
    }
    const running = await this.#runningOf(userId, connectors);
    // The same owner goes on with the new list, so whoever holds it or its manager still has the
    // right one.
    if (known) {
      known.run(running);
      this.#changed.tell(userId);
      return known;
    }
    const owner = new ConnectorOwner(userId, running, {
      ...this.#deps,
      publicHost: this.#publicHost,
    });
    owner.manager.onStatus(() => {
      // An owner that was dropped may still report while it closes; that no longer concerns
      // anyone.
      if (this.#owners.get(userId) === owner) this.#changed.tell(userId);
    });
    this.#owners.set(userId, owner);
    return owner;
  }

  async #runningOf(userId: string, connectors: readonly PersonalConnector[]): Promise<Running> {
    const shared = this.#deps.shared();
    const servers: Record<string, McpServerConfig> = {};
    const ids = new Map<string, string>();
    for (const connector of connectors) {
      const { id, name, type, command, args, url, enabled, disabledTools, auth } = connector;
      // The admin's connector wins. The person's is left out of both results, so looking it up by
      // id finds nothing, although it stays saved.
      if (Object.hasOwn(shared, name)) continue;
      const values = await this.#values.read(userId, connector);
      // The saved connector has only the names of variables and headers; `values` adds `env` and
      // `headers` with their contents.
      servers[name] = { type, command, args, url, enabled, disabledTools, auth, ...values };
      ids.set(name, id);
    }
    return { servers, ids };
  }
}

const notRunning = () =>
  new PersonalConnectorError(
    "not_found",
    "That connector doesn’t exist, or an admin’s has its name.",
  );

const isSameSignIn = (one: PersonalConnector, other: PersonalConnector) =>
  one.name === other.name && one.url === other.url && one.auth === other.auth;

/**
 * Keeps only what fits the type: a stdio connector loses any url, auth and headers, and a web one
 * its command, args and variables. Of the values just the names go in, as the contents are stored
 * apart.
 */
function connectorOf(input: PersonalConnectorInput, id: string): PersonalConnector {
  const { name, type, command, args, url, auth, enabled, disabledTools, env, headers } = input;
  const isProgram = type === "stdio";
  const checked = PersonalConnector.safeParse({
    id,
    name,
    type,
    ...(isProgram ? { command, args } : { url, auth }),
    envKeys: isProgram ? Object.keys(env) : [],
    headerKeys: isProgram ? [] : Object.keys(headers),
    enabled,
    disabledTools,
  });
  if (checked.success) return checked.data;
  // The first problem that the schema finds becomes the sentence that the person reads.
  const message = checked.error.issues[0]?.message ?? "Not a connector.";
  throw new PersonalConnectorError("invalid_request", message);
}
