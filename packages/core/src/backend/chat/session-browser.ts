/*
 * Routes a session's browser calls to the right browser. On a desktop they go straight to the one
 * the platform offers, if there is one. On a server, `LinkedBrowsers` finds the session's person,
 * gathers the connected devices that lend a browser and lets `browserDeviceFor` pick one, guided
 * by what was named, used or written from before. Calls and choices update that memory, which
 * lives in this object, so one instance has to serve all sessions for it to carry over.
 */
import type { BrowserUse } from "../../agent/tool-services.ts";
import {
  type BrowserCandidate,
  type BrowserChoice,
  browserDeviceFor,
  onDevice,
  usableBrowsers,
} from "../../workspaces/devices/browser-device.ts";
import { deviceName } from "../clients/device-name.ts";
import type { Services } from "../services.ts";

/**
 * Two minutes, handed to `deviceLinks.request` with every call; the desktop's own browser is
 * called without it.
 */
const CALL_MS = 120_000;

/** The browser that the person works in, never one of a server. */
export function sessionBrowser(services: Services): BrowserUse | null {
  const { surface, browser } = services.platform;
  if (surface === "web") return new LinkedBrowsers(services);
  // With a single browser the session makes no difference, so its id is dropped, and the absence
  // of `browsers` tells callers that there is nothing to choose.
  return browser ? { call: (_sessionId, method, params) => browser.call(method, params) } : null;
}

/** The browsers that people's devices lend to a server, and which one each session works in. */
class LinkedBrowsers implements BrowserUse {
  readonly browsers = {
    list: (sessionId: string) => this.#list(sessionId),
    choose: (sessionId: string, name: string) => this.#choose(sessionId, name),
  };

  readonly #services: Services;
  /** By session, the device of the browser that was chosen by name. */
  readonly #named = new Map<string, string>();
  /** The device of the browser that was used last, by session and by person. */
  readonly #inSession = new Map<string, string>();
  /**
   * Kept by person rather than session, so that a new session can start in the browser they used
   * last.
   */
  readonly #anywhere = new Map<string, string>();

  constructor(services: Services) {
    this.#services = services;
  }

  readonly call: BrowserUse["call"] = async (sessionId, method, params) => {
    const userId = await this.#personOf(sessionId);
    const deviceId = userId && browserDeviceFor(this.#choiceFor(sessionId, userId));
    if (!userId || !deviceId) throw new Error(NO_BROWSER);
    const request = { op: "browser", method, params } as const;
    const answer = await this.#services.deviceLinks.request(userId, deviceId, request, CALL_MS);
    // Reached only once the device has answered, so a failed call leaves the remembered browser as
    // it was. `status` merely asks and must not tie the session to a browser.
    if (method !== "status") {
      this.#inSession.set(sessionId, deviceId);
      this.#anywhere.set(userId, deviceId);
    }
    return answer;
  };

  async #list(sessionId: string) {
    const userId = await this.#personOf(sessionId);
    if (userId === null) return [];
    const choice = this.#choiceFor(sessionId, userId);
    // Picked from the same snapshot that is listed below, so the mark for the current browser
    // can't refer to a different set of devices.
    const current = browserDeviceFor(choice);
    return usableBrowsers(choice).map((browser) => ({
      name: this.#nameOf(userId, browser),
      via: browser.direct ? "signed in directly" : "through the desktop app",
      current: browser.deviceId === current,
      own: onDevice(browser, choice.ownDevice),
    }));
  }

  async #choose(sessionId: string, wanted: string) {
    const userId = await this.#personOf(sessionId);
    if (userId === null) throw new Error("This chat has no account, so no browser.");
    const choice = this.#choiceFor(sessionId, userId);
    // Has to be worked out before the maps below change, or `changed` would compare the new choice
    // with itself.
    const before = browserDeviceFor(choice);
    const online = usableBrowsers(choice).map((browser) => ({
      deviceId: browser.deviceId,
      name: this.#nameOf(userId, browser),
    }));
    if (online.length === 0) throw new Error("None of the person’s browsers is connected.");

    const text = wanted.trim().toLowerCase();
    // A full match goes before a partial one: with `My Chrome` and `Chrome` online, `chrome` picks
    // the second although the first contains it too. Among partial matches the first one listed
    // wins.
    const found =
      online.find(({ name }) => name.toLowerCase() === text) ??
      online.find(({ name }) => name.toLowerCase().includes(text));
    if (!found) {
      const names = online.map(({ name }) => JSON.stringify(name)).join(", ");
      throw new Error(`No browser called ${JSON.stringify(wanted)} is online. Online: ${names}.`);
    }
    this.#named.set(sessionId, found.deviceId);
    // The choice counts as use in this session at once, but `#anywhere` stays untouched until a
    // call is answered, so choosing alone doesn't affect the person's other sessions.
    this.#inSession.set(sessionId, found.deviceId);
    return { name: found.name, changed: found.deviceId !== before };
  }

  /**
   * Built anew for each request from the devices connected at that moment. A remembered device may
   * therefore be missing from the candidates, while its id stays in the maps for when it returns.
   */
  #choiceFor(sessionId: string, userId: string): BrowserChoice {
    const { deviceLinks, writtenFrom } = this.#services;
    return {
      candidates: deviceLinks.devices(userId).flatMap((id) => this.#candidate(userId, id)),
      named: this.#named.get(sessionId),
      inSession: this.#inSession.get(sessionId),
      ownDevice: writtenFrom.inSession(sessionId),
      lastAnywhere: this.#anywhere.get(userId),
    };
  }

  /**
   * Gives a list of one or none, so that `flatMap` drops devices that have not greeted yet or lend
   * no browser.
   */
  #candidate(userId: string, deviceId: string): BrowserCandidate[] {
    const { deviceLinks } = this.#services;
    const hello = deviceLinks.hello(userId, deviceId);
    if (!hello?.services.includes("browser")) return [];
    const { extension, browserInstalls: installIds = [] } = hello;
    // Without an extension of its own, the device is a desktop app that passes calls on and may
    // report several installs. An extension is itself exactly one install, which lets the two be
    // matched when they mean the same browser.
    if (!extension) return [{ deviceId, direct: false, remote: true, installIds }];
    const { installId, remote, hostDeviceId } = extension;
    return [{ deviceId, direct: true, remote, installIds: [installId], hostDeviceId }];
  }

  #nameOf(userId: string, { deviceId, direct }: BrowserCandidate): string {
    const name = deviceName(this.#services, userId, deviceId);
    return direct ? name : `Browser on ${name}`;
  }

  async #personOf(sessionId: string): Promise<string | null> {
    // A session that doesn't exist and one without an account both end as null, and callers treat
    // them alike.
    return (await this.#services.sessions.getRow(sessionId))?.userId ?? null;
  }
}

const NO_BROWSER =
  "No browser of yours is connected: sign in to this server in Velmora for Chrome or Velmora for Firefox, or open the Velmora desktop app on a computer that has it.";
