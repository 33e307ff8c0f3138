/*
 * Runs the desktop app as a child process and lets a test work it from outside. The probe is
 * loaded ahead of the app's own code; requests go to it as numbered messages, and its answers
 * settle the promise kept under the same number. A TrialPage uses that channel to send browser
 * commands to one window, from which reading, clicking and typing are built. Creating a TrialApp
 * registers its cleanup with the current test, so it has to happen while a test runs.
 */
import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import type { RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import { expect, onTestFinished } from "vitest";
import { lastingProfile } from "../../src/runtime/browser/browser-profile.ts";
import type { ProbeAnswer, ProbeRequest } from "./app-probe.ts";

const file = (path: string) => fileURLToPath(new URL(path, import.meta.url));
const patience = { timeout: 60_000, interval: 100 };

/** The desktop app as a person starts it, in a home folder of its own. */
export class TrialApp {
  readonly #home: string;
  readonly #process: ChildProcess;
  /**
   * The requests by number, so that answers may arrive in any order.
   */
  readonly #asked = new Map<number, PromiseWithResolvers<unknown>>();
  #lastId = 0;
  /** Whatever it printed. */
  output = "";

  constructor(home: string, display: string, args: readonly string[] = []) {
    this.#home = home;
    // The entries after the inherited environment win over it, which keeps settings and data away
    // from those of the person running the tests. The "ipc" channel is what send and the message
    // event need.
    this.#process = fork(file("../../src/main/main.ts"), args, {
      execArgv: ["--import", file("app-probe.ts")],
      env: {
        ...process.env,
        HOME: home,
        XDG_CONFIG_HOME: join(home, ".config"),
        VELMORA_CONFIG_DIR: join(home, "velmora"),
        VELMORA_DATA_DIR: "",
        VELMORA_UPDATE_FEED: "off",
        DISPLAY: display,
        SHELL: "/bin/sh",
      },
      stdio: ["ignore", "pipe", "pipe", "ipc"],
    });
    // Both streams are read all the time, since a pipe that nobody empties can fill up and stall
    // the app.
    for (const stream of [this.#process.stdout, this.#process.stderr]) {
      stream?.on("data", (text) => {
        this.output += text;
      });
    }
    this.#process.on("message", ({ id, value, error }: ProbeAnswer) => {
      const question = this.#asked.get(id);
      // The missing error marks success, not the value, because a call may rightly answer
      // undefined.
      if (error === undefined) question?.resolve(value);
      else question?.reject(new Error(error));
    });
    onTestFinished(async () => {
      this.#process.kill("SIGKILL");
      // The folders are removed after the process is gone, as it could still be writing to them.
      // For an app that has already ended, this returns at once.
      await this.ended();
      // For an administrator they are elsewhere than in the home folder.
      for (const name of ["browser", "pane"]) {
        const { folder } = lastingProfile(join(home, ".config/Velmora", name));
        rmSync(folder, { recursive: true, force: true, maxRetries: 20 });
      }
    });
  }

  get pid(): number {
    return this.#process.pid ?? 0;
  }

  /** Settles with its exit code. */
  async ended(): Promise<number | null> {
    // The exit event comes once, so an app that ended earlier is recognised by these fields;
    // waiting for the event would then never finish. After a signal the exit code is null.
    const { exitCode, signalCode } = this.#process;
    if (exitCode !== null || signalCode !== null) return exitCode;
    const [code] = await once(this.#process, "exit");
    return code;
  }

  kill(signal: NodeJS.Signals): void {
    this.#process.kill(signal);
  }

  log(): string {
    // Reads the file anew each time, and throws while the app hasn't created it yet. Apps that
    // share a home folder share this log.
    return readFileSync(join(this.#home, ".config/Velmora/logs/main.log"), "utf8");
  }

  /** How many windows are open. */
  async windows(): Promise<number> {
    // The probe answers one flag for each window opened so far, true while it is open: [false,
    // true] counts as 1.
    return ((await this.#ask({ list: true })) as boolean[]).filter(Boolean).length;
  }

  /** Calls the backend or the server as the person who is signed in. */
  readonly call = ((call: string, input: unknown) =>
    this.#ask({ call, input })) as RpcClientInterface<AppContract>["call"];

  /**
   * The window needn't exist yet. Until it does, requests to it are rejected, which shows and
   * click put up with by trying again.
   */
  page(window = 0): TrialPage {
    return new TrialPage((method, params) => this.#ask({ window, method, params }));
  }

  /**
   * The promise is stored before the message goes out, so the answer finds it.
   */
  #ask(request: ProbeRequest): Promise<unknown> {
    const id = ++this.#lastId;
    const answer = Promise.withResolvers<unknown>();
    this.#asked.set(id, answer);
    this.#process.send({ id, ...request });
    return answer.promise;
  }
}

/**
 * The bit that stands for Ctrl among the modifiers of the browser's DevTools protocol.
 */
const CONTROL = 2;

type Send = (method: string, params: object) => Promise<unknown>;

/** What a person sees and does in a window. */
export class TrialPage {
  readonly send: Send;

  constructor(send: Send) {
    this.send = send;
  }

  async evaluate<Value>(expression: string): Promise<Value> {
    // A promise is awaited in the page, and the result comes back as a copy, so an expression
    // should end in plain data and not in an element.
    const params = { expression, awaitPromise: true, returnByValue: true };
    const { result, exceptionDetails } = (await this.send("Runtime.evaluate", params)) as {
      result: { value: Value };
      exceptionDetails?: { exception?: { description?: string } };
    };
    // An error thrown in the page arrives as part of a successful answer and has to be turned into
    // a rejection here.
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description);
    return result.value;
  }

  async shows(text: string): Promise<void> {
    // A failed look becomes plain text that is compared like any other, so polling goes on while a
    // window opens or a page reloads.
    await expect
      .poll(() => this.evaluate<string>("document.body?.innerText ?? ''").catch(String), patience)
      .toContain(text);
  }

  /** Clicks with the mouse what bears the text. */
  async click(text: string): Promise<void> {
    // The label for screen readers goes before the visible text, and the last match in the
    // document wins. An element without width counts as not found. A box at 100, 20 that is 80
    // wide and 40 high gives [140, 40].
    const find = `(() => {
      const bears = (element) => (element.ariaLabel ?? element.innerText ?? "").includes(${JSON.stringify(text)});
      const found = [...document.querySelectorAll("button, a, [role=menuitem], [role=option]")].filter(bears).at(-1);
      const box = found?.getBoundingClientRect();
      return box?.width ? [box.x + box.width / 2, box.y + box.height / 2] : null;
    })()`;
    let place: [number, number] | null = null;
    await expect
      .poll(async () => {
        place = await this.evaluate<typeof place>(find).catch(() => null);
        return place !== null;
      }, patience)
      .toBe(true);
    // The poll has passed, so a place is set; the fallback satisfies the type.
    const [x, y] = place ?? [0, 0];
    for (const type of ["mousePressed", "mouseReleased"]) {
      await this.send("Input.dispatchMouseEvent", { type, x, y, button: "left", clickCount: 1 });
    }
  }

  async focus(selector: string): Promise<void> {
    // Does nothing if no element matches, so wait for the field first.
    await this.evaluate(`document.querySelector(${JSON.stringify(selector)})?.focus()`);
  }

  /** Types into the field that has the focus. */
  async type(text: string): Promise<void> {
    await this.send("Input.insertText", { text });
  }

  async enter(): Promise<void> {
    // The "\r" makes this a key that also enters a character, as a real Enter key does.
    await this.#press({ key: "Enter", code: "Enter", windowsVirtualKeyCode: 13, text: "\r" });
  }

  /** A letter with the key that the menu's shortcuts have. */
  async shortcut(letter: string): Promise<void> {
    // For letters, the key code equals that of the capital: "w" gives 87 and "KeyW".
    const windowsVirtualKeyCode = letter.toUpperCase().charCodeAt(0);
    const code = `Key${letter.toUpperCase()}`;
    await this.#press({ key: letter, code, windowsVirtualKeyCode, modifiers: CONTROL });
  }

  async #press(press: object): Promise<void> {
    await this.send("Input.dispatchKeyEvent", { type: "keyDown", ...press });
    // The key may have closed the window.
    await this.send("Input.dispatchKeyEvent", { type: "keyUp", ...press }).catch(() => {});
  }
}
