import type { ChildProcess } from "node:child_process";
import { after } from "@velmora/core/after";
import type { Clock } from "@velmora/core/clock";
import type { PowerBlocker } from "../../runtime/power-blocker.ts";
import { type AwakeProgram, windowsAwakeProgram } from "../../runtime/windows-awake-program.ts";

const START_MS = 20_000;

/**
 * Asks Windows itself to stay awake, by a program that holds this as long as it lives. Where that
 * can't be had, the display is kept on, which keeps the system awake too.
 */
export class WindowsSystemAwake {
  readonly #blocker: PowerBlocker;
  readonly #start: (program: AwakeProgram) => ChildProcess;
  readonly #clock: Pick<Clock, "sleep">;
  #holder: ChildProcess | null = null;
  #stopWaiting = () => {};
  #releaseDisplay: (() => void) | null = null;

  constructor(
    blocker: PowerBlocker,
    start: (program: AwakeProgram) => ChildProcess,
    clock: Pick<Clock, "sleep">,
  ) {
    this.#blocker = blocker;
    this.#start = start;
    this.#clock = clock;
  }

  start(): void {
    if (this.#holder || this.#releaseDisplay) return;
    let holder: ChildProcess;
    try {
      holder = this.#start(windowsAwakeProgram("system"));
    } catch {
      this.#releaseDisplay = this.#blocker.hold("display");
      return;
    }
    this.#holder = holder;
    const fallBack = () => this.#fallBack(holder);
    this.#stopWaiting = after(this.#clock, START_MS, fallBack);
    holder.on("error", fallBack);
    holder.on("exit", fallBack);
    holder.stdin?.on("error", () => {});
    let output = "";
    holder.stdout?.setEncoding("utf8").on("data", (text: string) => {
      output += text;
      if (output.includes("held") && this.#holder === holder) this.#stopWaiting();
    });
  }

  stop(): void {
    this.#stopWaiting();
    const holder = this.#holder;
    this.#holder = null;
    holder?.stdin?.end();
    holder?.kill();
    this.#releaseDisplay?.();
    this.#releaseDisplay = null;
  }

  /** Only for the program that holds now: one that was stopped ends as it should. */
  #fallBack(holder: ChildProcess): void {
    if (this.#holder !== holder) return;
    this.#stopWaiting();
    this.#holder = null;
    holder.kill();
    this.#releaseDisplay ??= this.#blocker.hold("display");
  }
}
