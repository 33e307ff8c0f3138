/*
 * Joins the windows on the X server with the installed desktop entries, so that callers can list,
 * start, hide, bring back and activate apps by id. Windows are asked for anew on each call, while
 * the entries are reused for a while. Mapping a window is told to the server directly, whereas
 * minimizing and activating go as messages to the window manager.
 */
import { spawn } from "node:child_process";
import type { HelperApp, ScreenRect } from "../helper/helper-types.ts";
import type { XServer } from "../x11/x-server.ts";
import { type DesktopEntry, desktopEntries } from "./desktop-entries.ts";
import { type ScreenWindow, screenWindows } from "./screen-windows.ts";

const FRESH_MS = 30_000;
const CLIENT_MESSAGE = 33;
/** The events that only window managers get. */
const TO_MANAGERS = 0x18_0000;
const ICONIC = 3;
/** Managers refuse programs that put themselves forward. */
const BY_THE_PERSON = 2;

/** The apps of this computer and their windows. */
export class LinuxApps {
  readonly #server: XServer;
  #entries: { readonly at: number; readonly list: Promise<DesktopEntry[]> } | null = null;

  constructor(server: XServer) {
    this.#server = server;
  }

  async windows(): Promise<ScreenWindow[]> {
    return await screenWindows(this.#server, await this.#installed());
  }

  async list(withInstalled: boolean): Promise<HelperApp[]> {
    const apps = new Map<string, HelperApp>();
    for (const { app, isMinimized } of await this.windows()) {
      // Windows that belong to no known app are left out of the list.
      if (!app) continue;
      // An app is hidden when all of its windows are.
      const hidden = isMinimized && apps.get(app.id)?.hidden !== false;
      apps.set(app.id, { ...app, running: true, hidden });
    }
    if (!withInstalled) return [...apps.values()];
    for (const { id, name } of await this.#installed()) {
      if (!apps.has(id)) apps.set(id, { id, name, running: false, hidden: false });
    }
    return [...apps.values()];
  }

  /** Starts the app, or shows the window that it has. */
  async open(id: string, activate: boolean): Promise<void> {
    const own = (await this.windows()).filter(({ app }) => app?.id === id);
    // A visible window is preferred to a minimized one, and among equals the last in the list
    // wins.
    const latest = own.findLast(({ isVisible }) => isVisible) ?? own.at(-1);
    if (latest) return activate ? this.activate(latest) : this.#show(latest);
    const entry = (await this.#installed()).find((one) => one.id === id);
    const [program, ...args] = entry?.command ?? [];
    if (program === undefined) throw new Error(`There is no app ${id} on this computer.`);
    const started = spawn(program, args, { detached: true, stdio: "ignore" });
    // A program that can't be started reports it by an "error" event, not by a throw from `spawn`,
    // so one of the two events has to be awaited.
    await new Promise<void>((done, fail) => started.once("spawn", done).once("error", fail));
    started.unref();
  }

  async hide(ids: readonly string[], display: ScreenRect | undefined): Promise<void> {
    for (const { app, client, isVisible, rect } of await this.windows()) {
      const isMeant = app && ids.includes(app.id) && (!display || isOn(rect, display));
      if (isMeant && isVisible) await this.#tellManager(client, "WM_CHANGE_STATE", ICONIC);
    }
    await this.#server.sync();
  }

  async unhide(ids: readonly string[]): Promise<void> {
    for (const window of await this.windows()) {
      if (window.app && ids.includes(window.app.id) && window.isMinimized) this.#show(window);
    }
    await this.#server.sync();
  }

  async activate({ client }: ScreenWindow): Promise<void> {
    await this.#tellManager(client, "_NET_ACTIVE_WINDOW", BY_THE_PERSON);
    await this.#server.sync();
  }

  #show({ client }: ScreenWindow): void {
    this.#server.tell("MapWindow", client);
  }

  async #tellManager(window: number, message: string, value: number): Promise<void> {
    // A ClientMessage is 32 bytes: its type, the format (32-bit values), the window at 4, the
    // message's atom at 8 and the data from 12. What isn't written stays zero.
    const event = Buffer.alloc(32);
    event.writeUInt8(CLIENT_MESSAGE, 0);
    event.writeUInt8(32, 1);
    event.writeUInt32LE(window, 4);
    event.writeUInt32LE(await this.#server.ask("InternAtom", false, message), 8);
    event.writeUInt32LE(value, 12);
    this.#server.tell("SendEvent", this.#server.root, 0, TO_MANAGERS, event);
  }

  async #installed(): Promise<DesktopEntry[]> {
    if (!this.#entries || Date.now() - this.#entries.at > FRESH_MS) {
      // The promise is kept, not its result, so calls that come during a read share it.
      this.#entries = { at: Date.now(), list: desktopEntries(process.env) };
    }
    return await this.#entries.list;
  }
}

/**
 * The window's middle decides, so it is on one of two adjoining displays, not both. With x 1800
 * and width 400 the middle is 2000: outside a display from 0 to 1920, and 80 into the next one.
 */
function isOn(rect: ScreenRect, display: ScreenRect): boolean {
  const [x, y] = [rect.x + rect.width / 2 - display.x, rect.y + rect.height / 2 - display.y];
  return x >= 0 && y >= 0 && x < display.width && y < display.height;
}
