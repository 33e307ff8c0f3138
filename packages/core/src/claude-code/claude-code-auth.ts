import type { ChildProcess } from "node:child_process";
import { stripVTControlCharacters } from "node:util";
import type { ClaudeCodeStatus } from "@velmora/protocol/models";
import { rec, str } from "../loose-values.ts";
import { messageOf } from "../message-of.ts";
import { runOnce } from "./run-once.ts";
import type { Environment, StartProcess } from "./start-process.ts";

const STATUS_KEPT_MS = 5_000;
const PAGE_WAIT_MS = 15_000;
const KEPT_OUTPUT_CHARS = 600;

export interface ClaudeCodeAuthDeps {
  readonly spawn: StartProcess;
  /** The installed program's path. */
  readonly program: () => Promise<string | undefined>;
  readonly cwd: string;
  readonly env: () => Environment;
  /** Whether the program may open the sign-in page itself. */
  readonly browser: boolean;
  readonly now?: () => number;
}

export type SignInStatus = Pick<ClaudeCodeStatus, "signedIn" | "account" | "signingIn" | "error">;

interface Login {
  readonly child: ReturnType<StartProcess>;
  /** The sign-in page, once the program has told it. */
  url?: string;
}

/** One person's sign-in to Claude. The program itself keeps it, in its configuration folder. */
export class ClaudeCodeAuth {
  readonly #deps: ClaudeCodeAuthDeps;
  readonly #now: () => number;
  #login: Login | undefined;
  #error: string | undefined;
  #cached: { readonly at: number; readonly status: SignInStatus } | undefined;
  /** Changes with every sign-in and sign-out: an answer from before doesn't hold any more. */
  #epoch = 0;

  constructor(deps: ClaudeCodeAuthDeps) {
    this.#deps = deps;
    this.#now = deps.now ?? Date.now;
  }

  /** @param fresh asks the program even when it was just asked */
  async status(fresh = false): Promise<SignInStatus> {
    const program = await this.#deps.program();
    if (!program) return { signedIn: false, ...this.#signingIn };
    const cached = this.#cached;
    const isRecent = cached && this.#now() - cached.at < STATUS_KEPT_MS;
    const status = isRecent && !fresh ? cached.status : await this.#ask(program);
    return {
      ...status,
      ...this.#signingIn,
      ...(!status.signedIn && this.#error && { error: this.#error }),
    };
  }

  /** Answers as soon as the sign-in page is known; the sign-in itself goes on. */
  async signIn(): Promise<SignInStatus> {
    const { spawn, cwd, env, browser } = this.#deps;
    const program = await this.#deps.program();
    if (!program) throw new Error("Claude Code is not installed yet.");
    this.cancel();
    this.#error = undefined;
    const environment = { ...env(), ...(!browser && { BROWSER: "none" }) };
    const login: Login = {
      child: spawn(program, ["auth", "login", "--claudeai"], { cwd, env: environment }),
    };
    this.#login = login;
    await this.#pageKnown(login);
    return this.status(true);
  }

  submitCode(code: string): void {
    if (!this.#login) throw new Error("No sign-in is waiting for a code. Start it again.");
    this.#login.child.stdin.write(`${code.trim()}\n`);
  }

  cancel(): void {
    const login = this.#login;
    this.#login = undefined;
    login?.child.kill();
  }

  async signOut(): Promise<void> {
    this.cancel();
    const { spawn, cwd, env } = this.#deps;
    const program = await this.#deps.program();
    if (program) {
      await runOnce(spawn, program, ["auth", "logout"], { cwd, env: env() }).catch(() => {});
    }
    this.forget();
    this.#error = undefined;
  }

  /** The next status comes from the program. */
  forget(): void {
    this.#epoch++;
    this.#cached = undefined;
  }

  get #signingIn(): Pick<SignInStatus, "signingIn"> {
    if (!this.#login) return {};
    const { url } = this.#login;
    return { signingIn: url === undefined ? {} : { url } };
  }

  async #ask(program: string): Promise<SignInStatus> {
    const { spawn, cwd, env } = this.#deps;
    const epoch = this.#epoch;
    let status: SignInStatus;
    try {
      const args = ["auth", "status", "--json"];
      const { stdout } = await runOnce(spawn, program, args, { cwd, env: env() });
      status = readStatus(JSON.parse(stdout.trim() || "{}"));
    } catch (error) {
      status = { signedIn: false, error: messageOf(error) };
    }
    if (epoch === this.#epoch) this.#cached = { at: this.#now(), status };
    return status;
  }

  /** Follows the sign-in's process, and resolves once it has told the page, ended, or taken too long. */
  #pageKnown(login: Login): Promise<void> {
    const { child } = login;
    const { promise, resolve } = Promise.withResolvers<void>();
    const timer = setTimeout(resolve, PAGE_WAIT_MS);
    let output = "";
    const read = (piece: string) => {
      output += piece;
      // The white space behind it tells that the address came whole.
      const plain = stripVTControlCharacters(output);
      login.url ??= /https:\/\/\S+oauth\/authorize\S+(?=\s)/.exec(plain)?.[0];
      if (login.url === undefined) return;
      output = output.slice(-KEPT_OUTPUT_CHARS);
      resolve();
    };
    for (const stream of [child.stdout, child.stderr]) stream.setEncoding("utf8").on("data", read);
    child.stdin.on("error", () => {});
    onceEnded(child, (failure, code) => {
      if (this.#login === login) {
        this.#login = undefined;
        this.forget();
        if (failure) this.#error = failure.message;
        else if (code !== 0) {
          const told = lastLine(output.slice(-KEPT_OUTPUT_CHARS));
          this.#error = told || "The sign-in ended without signing in.";
        }
      }
      resolve();
    });
    return promise.finally(() => clearTimeout(timer));
  }
}

/** The last thing that the program said beside its usual guidance. */
export function lastLine(output: string): string {
  const lines = stripVTControlCharacters(output)
    .split(/\r?\n/)
    .map((line) => line.replace(/^\s*Paste code here[^>]*>\s*/i, "").trim())
    .filter((line) => line && !line.includes("oauth/authorize") && !/^Opening browser/i.test(line));
  return lines.at(-1) ?? "";
}

function readStatus(answer: unknown): SignInStatus {
  const { loggedIn, authMethod, email, subscriptionType } = rec(answer);
  if (loggedIn !== true || authMethod !== "claude.ai") return { signedIn: false };
  const account = {
    ...(str(email) && { email: str(email) }),
    ...(str(subscriptionType) && { plan: str(subscriptionType) }),
  };
  return { signedIn: true, ...(Object.keys(account).length > 0 && { account }) };
}

/** A program that can't run fails without ever closing, or closes right after. */
function onceEnded(
  child: ChildProcess,
  ended: (failure: Error | undefined, code: number | null) => void,
): void {
  child.once("error", (error) => ended(error, null));
  child.once("close", (code) => ended(undefined, code));
}
