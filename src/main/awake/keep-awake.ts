import type { AppWindow } from "../../runtime/app-window.ts";
import type { PowerBlocker } from "../../runtime/power-blocker.ts";
import { onPageLeft } from "../on-page-left.ts";
import type { WindowsSystemAwake } from "./windows-system-awake.ts";

/** Keeps the computer from sleeping while any window or the backend has sessions that need it. */
export class KeepAwake {
  readonly #blocker: PowerBlocker;
  readonly #windows: Pick<WindowsSystemAwake, "start" | "stop"> | undefined;
  /** Those that have such sessions; the backend is one, for the rooms that guests may come back to. */
  readonly #wishing = new Set<AppWindow | "backend">();
  readonly #watched = new WeakSet<AppWindow>();
  #release: (() => void) | null = null;

  constructor(blocker: PowerBlocker, windows?: Pick<WindowsSystemAwake, "start" | "stop">) {
    this.#blocker = blocker;
    this.#windows = windows;
  }

  /** A window's wish ends with its page, which tells it anew when it has loaded again. */
  set(owner: AppWindow | "backend", sessionIds: readonly string[]): void {
    if (sessionIds.length > 0) this.#wishing.add(owner);
    else this.#wishing.delete(owner);
    if (owner !== "backend" && !this.#watched.has(owner)) {
      this.#watched.add(owner);
      onPageLeft(owner, () => this.set(owner, []));
    }
    this.#update();
  }

  /** For when the app quits. */
  stop(): void {
    this.#wishing.clear();
    this.#update();
  }

  #update(): void {
    const isWanted = this.#wishing.size > 0;
    if (isWanted && !this.#release) {
      this.#release = this.#blocker.hold("system");
      this.#windows?.start();
    } else if (!isWanted && this.#release) {
      this.#release();
      this.#release = null;
      this.#windows?.stop();
    }
  }
}
