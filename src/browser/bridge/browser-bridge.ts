/*
 * Listens on a local socket, or a named pipe on Windows, and carries calls to the browsers whose
 * extension connects there. Starting writes a fresh token, registers the host with the socket's
 * path and the token's file, then listens. Each connection becomes an ExtensionSocket, which joins
 * BrowserChoice at its hello and leaves it on close. A call asks BrowserChoice for a browser,
 * sends through that browser's socket and reports the answer back, so that later calls can follow
 * the same tab or conversation.
 */
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { chmod, mkdir, rm } from "node:fs/promises";
import { createServer } from "node:net";
import { userInfo } from "node:os";
import { join } from "node:path";
import type { Clock } from "@velmora/core/clock";
import { replaceFile } from "@velmora/core/fs/replace-file";
import { num, rec } from "@velmora/core/loose-values";
import { messageOf } from "@velmora/core/message-of";
import type { BrowserStatus } from "@velmora/protocol/browser-status";
import type { PanelShell } from "../panel/panel-link.ts";
import { type Registration, registerHost } from "../register/register-host.ts";
import { BrowserChoice } from "./browser-choice.ts";
import { type BrowserHello, ExtensionSocket } from "./extension-socket.ts";

const CALL_MS = 60_000;
const REGISTER_EVERY_MS = 60_000;

export interface BrowserBridgeOptions extends Omit<Registration, "socket" | "tokenFile"> {
  /** Whether the person's browsers are told of the host. */
  readonly register: boolean;
  readonly panels: PanelShell;
  /** This computer as the extension knows it; null until that is known. */
  readonly host: () => BrowserHost | null;
  /** A browser came or went. */
  readonly onConnections: () => void;
  readonly clock: Pick<Clock, "now" | "sleep">;
}

export interface BrowserHost {
  readonly deviceId: string;
  readonly computer: string;
  /** The server that the app is connected to; null on this computer's own backend. */
  readonly server: string | null;
}

export interface BrowserBridge {
  status(): BrowserStatus;
  /** Answers what the extension answered. The message of a failure is for the agent. */
  call(method: string, params: unknown, timeoutMs?: number): Promise<unknown>;
  stop(): Promise<void>;
}

/** Opens the only way to the person's own browsers, by the extension that they added there. */
export async function startBrowserBridge(options: BrowserBridgeOptions): Promise<BrowserBridge> {
  const { configDir, platform, clock, log } = options;
  const folder = join(configDir, "run");
  await mkdir(folder, { recursive: true, mode: 0o700 });
  // The folder may be older, and what is in it is for this person alone.
  await chmod(folder, 0o700);
  const tokenFile = join(folder, "browser.token");
  const token = randomBytes(32).toString("hex");
  await replaceFile(tokenFile, token);
  const isWindows = platform === "win32";
  const path = isWindows
    ? String.raw`\\.\pipe\velmora-browser-${userInfo().username}`
    : join(folder, "browser.sock");

  let registeredAt = 0;
  const register = async () => {
    // Set before the work starts, so that status, however often it is asked, begins at most one
    // registration in REGISTER_EVERY_MS.
    registeredAt = clock.now();
    if (options.register) await registerHost({ ...options, socket: path, tokenFile });
  };
  await register();

  const browsers = new BrowserChoice();
  const sockets = new Set<ExtensionSocket>();
  let lastId = 0;
  const logBrowser = (what: string, { browser, extensionVersion }: BrowserHello) =>
    log(`Velmora browser extension ${what}: ${browser}, extension ${extensionVersion}`);
  const server = createServer((socket) => {
    const connected = new ExtensionSocket(socket, {
      token,
      panels: options.panels,
      clock,
      nextId: () => ++lastId,
      onHello: (from, hello) => {
        browsers.add({ socket: from, hello });
        logBrowser("connected", hello);
        // Only an extension that gave a usable installId is told which computer this is, and only
        // if that is known by now.
        const host = hello.installId === undefined ? null : options.host();
        if (host) from.write({ host });
        options.onConnections();
      },
      onClose: (from) => {
        sockets.delete(from);
        // A connection that closes before its hello was never added, so it is neither logged nor
        // reported as a change.
        const gone = browsers.remove(from);
        if (!gone) return;
        logBrowser("disconnected", gone.hello);
        options.onConnections();
      },
    });
    sockets.add(connected);
  });
  const failed = (error: unknown) =>
    log(`Velmora browser extension: the socket couldn't open: ${messageOf(error)}`);
  // A socket file left by an earlier run would make listen fail because the address is in use;
  // force lets a missing file pass.
  if (!isWindows) await rm(path, { force: true });
  try {
    server.listen(path);
    // Rejects if the server emits an error first, so a failed listen is logged below and the
    // bridge still starts, without a browser.
    await once(server, "listening");
    if (!isWindows) await chmod(path, 0o600);
  } catch (error) {
    failed(error);
  }
  // Added only now, since a listener from the start would log a failed listen twice. Without one,
  // a later error event would be thrown.
  server.on("error", failed);

  const status = (): BrowserStatus => {
    const { inUse, usable, all } = browsers;
    if (inUse)
      return connectedStatus(
        inUse.hello,
        usable.map(({ hello }) => hello),
      );
    // A browser may have been installed since.
    if (clock.now() - registeredAt > REGISTER_EVERY_MS) void register();
    // No browser is usable here, so an entry can only be one with another protocol. The first that
    // came is named.
    const [first] = all;
    if (!first) return { connected: false, problem: NOT_CONNECTED };
    const { browser, extensionVersion } = first.hello;
    return { connected: false, problem: OTHER_VERSION, browser, extensionVersion };
  };

  return {
    status,
    async call(method, params, timeoutMs = CALL_MS) {
      const browser = browsers.for(params);
      // The choice falls back to the browser in use, so nothing found means that none is usable,
      // and status then has a problem to give.
      if (!browser) throw new Error(status().problem);
      // A conversation may have tabs in several browsers, so these two go to all usable ones. A
      // browser that fails counts as null and doesn't spoil the others' answers.
      if (method === "tabs.closeSession" || method === "tabs.rename") {
        const answers = await Promise.all(
          browsers.usable.map(({ socket }) =>
            socket.call(method, params, timeoutMs).catch(() => null),
          ),
        );
        if (method === "tabs.rename") return {};
        browsers.forgetSession(params);
        // A failed or odd answer counts as 0: null and { closed: 2 } add up to 2.
        const counts = answers.map((answer) => num(rec(answer).closed) ?? 0);
        return { closed: counts.reduce((sum, count) => sum + count, 0) };
      }
      const answer = await browser.socket.call(method, params, timeoutMs);
      browsers.answered(browser, method, params, answer);
      return answer;
    },
    async stop() {
      // The server emits close only when its connections are gone too, so they are ended before
      // the wait. If it isn't listening, as on a second stop, there is nothing to wait for.
      const closed = server.listening ? once(server, "close") : null;
      server.close();
      for (const socket of sockets) socket.end();
      await closed;
      if (!isWindows) await rm(path, { force: true });
    },
  };
}

const NOT_CONNECTED =
  "The Velmora browser extension isn’t connected: add Velmora for Chrome (Chrome, Brave, Edge, Arc) or Velmora for Firefox, and keep the browser open.";
const OTHER_VERSION =
  "The Velmora browser extension is a different version from this app: update both.";

/**
 * Expects inUse to be an element of usable, because others leaves it out by identity: two browsers
 * with the same name and version both still show. Empty lists are left out of the status
 * altogether.
 */
function connectedStatus(inUse: BrowserHello, usable: readonly BrowserHello[]): BrowserStatus {
  const { browser, extensionVersion, input } = inUse;
  const others = usable
    .filter((hello) => hello !== inUse)
    .map((hello) => ({ browser: hello.browser, extensionVersion: hello.extensionVersion }));
  const installIds = usable.flatMap(({ installId }) => installId ?? []);
  return {
    connected: true,
    browser,
    extensionVersion,
    input,
    ...(others.length > 0 && { others }),
    ...(installIds.length > 0 && { installIds }),
  };
}
