import { num, rec, str } from "@velmora/core/loose-values";
import type { BrowserHello, ExtensionSocket } from "./extension-socket.ts";

/** The only version of the lines with the extension that this app speaks. */
const PROTOCOL_VERSION = 1;

export interface ConnectedBrowser {
  readonly socket: ExtensionSocket;
  readonly hello: BrowserHello;
}

/** Knows the connected browsers, and to which one a call goes. */
export class BrowserChoice {
  /** In the order in which they came. */
  readonly #browsers: ConnectedBrowser[] = [];
  readonly #tabOwners = new Map<number, ConnectedBrowser>();
  readonly #sessionOwners = new Map<string, ConnectedBrowser>();

  get all(): readonly ConnectedBrowser[] {
    return this.#browsers;
  }

  /** Those whose extension fits this app. */
  get usable(): readonly ConnectedBrowser[] {
    return this.#browsers.filter(({ hello }) => hello.protocol === PROTOCOL_VERSION);
  }

  /** The one that the person used last. */
  get inUse(): ConnectedBrowser | undefined {
    return this.usable.reduce<ConnectedBrowser | undefined>(
      (best, next) => (best && best.socket.usedAt > next.socket.usedAt ? best : next),
      undefined,
    );
  }

  add(browser: ConnectedBrowser): void {
    this.#browsers.push(browser);
  }

  /** Answers the browser that has gone, if the socket was one. */
  remove(socket: ExtensionSocket): ConnectedBrowser | undefined {
    const place = this.#browsers.findIndex((browser) => browser.socket === socket);
    if (place < 0) return undefined;
    const [gone] = this.#browsers.splice(place, 1);
    for (const owners of [this.#tabOwners, this.#sessionOwners] as Map<unknown, unknown>[]) {
      for (const [key, owner] of owners) if (owner === gone) owners.delete(key);
    }
    return gone;
  }

  /** The browser that has the call's tab, or else its conversation's tabs, or else the one in use. */
  for(params: unknown): ConnectedBrowser | undefined {
    const tab = num(rec(params).tab);
    const session = sessionIn(params);
    return (
      (tab === undefined ? undefined : this.#tabOwners.get(tab)) ??
      (session === undefined ? undefined : this.#sessionOwners.get(session)) ??
      this.inUse
    );
  }

  /** Learns from an answer whose tabs these are. */
  answered(browser: ConnectedBrowser, method: string, params: unknown, answer: unknown): void {
    if (!this.#browsers.includes(browser)) return;
    const { tab, tabs } = rec(answer);
    if (method === "tabs.open") {
      if (typeof tab === "number") this.#tabOwners.set(tab, browser);
      const session = sessionIn(params);
      if (session !== undefined) this.#sessionOwners.set(session, browser);
    }
    if (method !== "tabs.list" || !Array.isArray(tabs)) return;
    for (const listed of tabs) {
      const id = num(rec(listed).tab);
      if (id !== undefined) this.#tabOwners.set(id, browser);
    }
  }

  forgetSession(params: unknown): void {
    const session = sessionIn(params);
    if (session !== undefined) this.#sessionOwners.delete(session);
  }
}

/** A conversation's id, which calls name alone or with its title. */
function sessionIn(params: unknown): string | undefined {
  const { session } = rec(params);
  return str(session) ?? str(rec(session).id);
}
