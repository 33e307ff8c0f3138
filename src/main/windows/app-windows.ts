import { after } from "@velmora/core/after";
import type { Clock } from "@velmora/core/clock";
import type { AppWindow } from "../../runtime/app-window.ts";
import type { Size } from "../../runtime/window/app-browser.ts";

export interface AppWindowsOptions {
  readonly open: (hash: string, size: Size) => Promise<AppWindow>;
  readonly log: (line: string) => void;
  /** The person closed the last one. */
  readonly allClosed: () => void;
  readonly clock: Pick<Clock, "sleep">;
}

const SIZE = { width: 1440, height: 900 };
const LIVE_SIZE = { width: 420, height: 300 };
const MOST_RELOADS = 3;
const RELOAD_MS = 1000;
/** What ends a page's process without a fault of the page. */
const ENDED_ON_PURPOSE = ["clean-exit", "killed"];

/** The app's open windows. Those of other kinds, such as a sign-in, aren't among them. */
export class AppWindows {
  readonly #options: AppWindowsOptions;
  readonly #windows = new Set<AppWindow>();
  /** The small windows that show a session at work, by its id. */
  readonly #live = new Map<string, Promise<AppWindow>>();
  #last: AppWindow | null = null;

  constructor(options: AppWindowsOptions) {
    this.#options = options;
  }

  /** The one that had the focus last comes first, the others in the order in which they opened. */
  list(): readonly AppWindow[] {
    const others = [...this.#windows].filter((window) => window !== this.#last);
    return this.#last ? [this.#last, ...others] : others;
  }

  focused(window: AppWindow): void {
    if (this.#windows.has(window)) this.#last = window;
  }

  /** Sends to every open window. */
  send(channel: string, ...values: readonly unknown[]): void {
    for (const window of this.#windows) window.send(channel, ...values);
  }

  open(hash = ""): Promise<AppWindow> {
    return this.#open(hash, SIZE);
  }

  /** Opens a small window with the session's live view, or shows the one that is open. */
  async openLive(sessionId: string): Promise<void> {
    const open = this.#live.get(sessionId);
    if (open) {
      await (await open).focus();
      return;
    }
    const opening = this.#open(`#/live/${sessionId}?solo=1`, LIVE_SIZE);
    this.#live.set(sessionId, opening);
    const forget = () => this.#live.delete(sessionId);
    const window = await opening.catch((error) => {
      forget();
      throw error;
    });
    window.onClose(forget);
    await window.keepOnTop();
  }

  /** Brings the one that had the focus last forward, on a route when there is one. */
  async bringForward(route?: string): Promise<void> {
    const [window] = this.list();
    if (!window) {
      await this.open(route);
      return;
    }
    await window.focus();
    if (route !== undefined) await window.setHash(route);
  }

  async #open(hash: string, size: Size): Promise<AppWindow> {
    const window = await this.#options.open(hash, size);
    this.#windows.add(window);
    this.#last ??= window;
    window.onClose(() => this.#closed(window));
    this.#reloadAfterCrashes(window);
    return window;
  }

  #closed(window: AppWindow): void {
    this.#windows.delete(window);
    if (this.#last === window) this.#last = null;
    if (this.#windows.size === 0) this.#options.allClosed();
  }

  #reloadAfterCrashes(window: AppWindow): void {
    const { log, clock } = this.#options;
    let reloads = 0;
    window.onPageGone(({ reason, exitCode }) => {
      log(`page gone: ${reason} (${exitCode})`);
      if (ENDED_ON_PURPOSE.includes(reason) || reloads >= MOST_RELOADS) return;
      reloads += 1;
      after(clock, RELOAD_MS, () => {
        // The window may have closed meanwhile.
        if (!window.isClosed) window.reload().catch(() => {});
      });
    });
  }
}
