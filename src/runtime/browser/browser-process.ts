import { type ChildProcess, spawn } from "node:child_process";
import type { Readable, Writable } from "node:stream";
import type { BrowserProfile } from "./browser-profile.ts";
import { Devtools } from "./devtools.ts";

export interface BrowserOptions {
  readonly program: string;
  readonly profile: BrowserProfile;
  readonly env: NodeJS.ProcessEnv;
  /** Without one, its pages are drawn for nobody. */
  readonly hasDisplay: boolean;
  /** The address of a window that opens at once; only with a display. */
  readonly opens?: string;
  readonly args?: readonly string[];
}

const ARGS = [
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-sync",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-default-apps",
  "--disable-session-crashed-bubble",
  "--hide-crash-restore-bubble",
  "--password-store=basic",
  "--use-mock-keychain",
  "--class=velmora",
];

/** One browser, which only this process speaks with. */
export class BrowserProcess {
  readonly devtools: Devtools;
  /** Settles with how it ended. */
  readonly ended: Promise<{ readonly code: number | null; readonly signal: string | null }>;
  readonly #options: BrowserOptions;
  readonly #process: ChildProcess;

  constructor(options: BrowserOptions) {
    this.#options = options;
    const { hasDisplay, opens, args = [] } = options;
    const first = hasDisplay && opens ? `--app=${opens}` : "--no-startup-window";
    this.#process = this.#start(
      [
        ...ARGS,
        first,
        "--remote-debugging-pipe",
        ...(hasDisplay ? [] : ["--headless=new"]),
        ...args,
      ],
      ["ignore", "ignore", "ignore", "pipe", "pipe"],
    );
    const [, , , output, input] = this.#process.stdio;
    this.devtools = new Devtools(input as Readable, output as Writable);
    const ended = Promise.withResolvers<Awaited<BrowserProcess["ended"]>>();
    this.#process.on("exit", (code, signal) => ended.resolve({ code, signal }));
    this.#process.on("error", () => ended.resolve({ code: null, signal: null }));
    this.ended = ended.promise;
  }

  /** Lets it show an address in a window without tabs, which only the program itself can ask for. */
  openWindow(address: string): void {
    const asking = this.#start([...ARGS, `--app=${address}`], ["ignore", "ignore", "ignore"]);
    // A window that doesn't come is noticed by whoever waits for it.
    asking.on("error", () => {});
  }

  async close(): Promise<void> {
    const hanging = setTimeout(() => this.#process.kill("SIGKILL"), LONGEST_END_MS);
    // It may end before it answers.
    this.devtools.browser.send("Browser.close").catch(() => {});
    await this.ended;
    clearTimeout(hanging);
  }

  /** For the end of this process, which can't wait. */
  kill(): void {
    this.#process.kill("SIGKILL");
  }

  #start(args: readonly string[], stdio: ("ignore" | "pipe")[]): ChildProcess {
    const { program, profile, env } = this.#options;
    const { folder, user } = profile;
    return spawn(program, [`--user-data-dir=${folder}`, ...args], {
      stdio,
      env: user ? { ...env, HOME: folder, XDG_CONFIG_HOME: "", XDG_CACHE_HOME: "" } : env,
      ...user,
      ...(user && { cwd: "/" }),
    });
  }
}

const LONGEST_END_MS = 5000;
