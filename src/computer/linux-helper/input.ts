import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { text } from "node:stream/consumers";
import { HelperError, HelperErrorCode } from "../helper/helper-error.ts";
import type { XServer } from "../x11/x-server.ts";

/** Which of the events that the server tells come from us. */
export interface OwnInput {
  readonly keys: boolean;
  readonly buttons: boolean;
  readonly escape: boolean;
}

interface XTest {
  readonly KeyRelease: number;
  readonly ButtonRelease: number;
  readonly FakeInput: (
    type: number,
    code: number,
    at: number,
    window: number,
    x: number,
    y: number,
  ) => void;
}

const NONE: OwnInput = { keys: false, buttons: false, escape: false };

/** The mouse and keyboard, through `xdotool`. One thing is done at a time. */
export class Input {
  readonly #server: XServer;
  readonly #escapeCode: number;
  #own = NONE;
  #program: ChildProcess | null = null;
  #isRefused = false;

  constructor(server: XServer, escapeCode: number) {
    this.#server = server;
    this.#escapeCode = escapeCode;
  }

  get own(): OwnInput {
    return this.#own;
  }

  /** Ends what is being typed, and refuses all input until `resume`. */
  async refuse(): Promise<void> {
    this.#isRefused = true;
    const program = this.#program;
    if (program?.kill("SIGKILL")) await once(program, "close");
    // What it had sent before is done first.
    await this.#server.sync();
    await this.releaseAll();
  }

  resume(): void {
    this.#isRefused = false;
  }

  async keys(args: readonly string[], typed = ""): Promise<void> {
    await this.#do(
      { ...NONE, keys: true, escape: args.some((arg) => /escape/i.test(arg)) },
      args,
      typed,
    );
  }

  async mouse(args: readonly (string | number)[]): Promise<void> {
    await this.#do({ ...NONE, buttons: true }, args.map(String));
  }

  /** What was killed in the middle leaves keys pressed, which then repeat for ever. */
  async releaseAll(): Promise<void> {
    const server = this.#server;
    const { FakeInput, KeyRelease, ButtonRelease } = await server.extension<XTest>("xtest");
    const pressed = await server.ask("QueryKeymap");
    for (let code = 0; code < 256; code += 1) {
      const isPressed = ((pressed[code >> 3] ?? 0) >> (code & 7)) & 1;
      // The person still holds this one.
      if (isPressed && code !== this.#escapeCode) FakeInput(KeyRelease, code, 0, server.root, 0, 0);
    }
    for (const button of [1, 2, 3]) FakeInput(ButtonRelease, button, 0, server.root, 0, 0);
    await server.sync();
  }

  async #do(own: OwnInput, args: readonly string[], typed = ""): Promise<void> {
    if (this.#isRefused) throw new HelperError("The person held Esc.", HelperErrorCode.Stopped);
    this.#own = own;
    const program = spawn("xdotool", args);
    this.#program = program;
    try {
      await run(program, typed);
      // Until then its last events may still be on their way to us.
      await this.#server.sync();
    } catch (error) {
      if (!this.#isRefused) throw error;
      throw new HelperError("The person held Esc.", HelperErrorCode.Stopped);
    } finally {
      this.#program = null;
      this.#own = NONE;
    }
  }
}

async function run(program: ReturnType<typeof spawn>, input = ""): Promise<void> {
  program.stdin?.on("error", () => {});
  program.stdin?.end(input);
  const errors = program.stderr ? text(program.stderr).catch(() => "") : "";
  const [code] = await once(program, "close");
  if (code !== 0) throw new Error((await errors).toString().trim() || "xdotool was stopped.");
}
