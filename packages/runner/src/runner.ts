import { existsSync } from "node:fs";
import { realpath, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, delimiter, join, resolve, sep } from "node:path";
import type { Readable, Writable } from "node:stream";
import { RpcError } from "@velmora/protocol/rpc/jsonrpc";
import {
  RUNNER_PROTOCOL_VERSION,
  RunnerErrorCode,
  type RunnerMethod,
  type RunnerResult,
} from "@velmora/protocol/runner";
import manifest from "../package.json" with { type: "json" };
import type { RunnerContext } from "./context.ts";
import { ioError } from "./errors.ts";
import { fileMethods } from "./files/files.ts";
import { readLines } from "./input-lines.ts";
import type { Methods } from "./methods.ts";
import { Outbox } from "./outbox.ts";
import { personEnvironment } from "./processes/person-environment.ts";
import { processMethods } from "./processes/processes.ts";
import { shellMethods } from "./processes/shells.ts";
import { terminalMethods } from "./processes/terminals.ts";
import { Requests } from "./requests.ts";
import { Roots } from "./roots.ts";
import { searchMethods } from "./search/search.ts";
import { Sessions } from "./sessions.ts";
import type { WorkerPool } from "./worker-pool.ts";

/** How long the last answers may take to reach the client. */
const LAST_WORDS_MS = 1_000;

export interface RunnerOptions {
  readonly roots: readonly string[];
  readonly env: NodeJS.ProcessEnv;
  readonly nodePath: string;
  readonly output: Writable;
  readonly workers: WorkerPool;
  readonly searchers: WorkerPool;
  readonly exit: () => void;
}

/** One runner, from its client's handshake to the end of their link. */
export class Runner {
  readonly #options: RunnerOptions;
  readonly #outbox: Outbox;
  readonly #sessions = new Sessions();
  readonly #requests: Requests;
  #methods: Partial<Methods<RunnerMethod>> = {
    initialize: ({ protocolVersion }) => this.#initialize(protocolVersion),
  };

  constructor(options: RunnerOptions) {
    this.#options = options;
    this.#outbox = new Outbox(options.output);
    this.#requests = new Requests(this.#outbox, () => this.#methods);
  }

  serve(input: Readable): void {
    readLines(input, (line) => this.#requests.receive(line));
    const end = () => void this.end();
    input.once("end", end);
    input.once("error", end);
    this.#options.output.on("error", end);
  }

  /** Ends everything that was started, which answers the calls that wait for it, then the runner. */
  async end(): Promise<void> {
    const { output, exit } = this.#options;
    this.#sessions.killAll();
    setTimeout(exit, LAST_WORDS_MS);
    await this.#requests.allAnswered();
    output.write("", exit);
  }

  async #initialize(protocolVersion: number): Promise<RunnerResult<"initialize">> {
    if (protocolVersion !== RUNNER_PROTOCOL_VERSION) {
      const message = `This runner speaks version ${RUNNER_PROTOCOL_VERSION} of the protocol`;
      throw new RpcError(RunnerErrorCode.VersionMismatch, message, {
        runnerProtocolVersion: RUNNER_PROTOCOL_VERSION,
        runnerVersion: manifest.version,
      });
    }
    const { env, nodePath, workers, searchers } = this.#options;
    const home = homedir();
    const folders = this.#options.roots.map((root) => resolve(home, root));
    const realFolders = await Promise.all(folders.map(realFolder));
    const [root = home] = realFolders;
    const roots = new Roots(root);
    for (const folder of folders) await roots.serve(folder);

    const shell = shellProgram(env);
    const context: RunnerContext = {
      roots,
      root,
      shell,
      env: personEnvironment(env, nodePath),
      sessions: this.#sessions,
      workers,
      searchers,
      outbox: this.#outbox,
    };
    this.#methods = { ...this.#methods, ...this.#servingMethods(context) };
    const os = process.platform === "win32" ? "windows" : process.platform;
    return { roots: realFolders, home, os, shell, pathSep: sep };
  }

  #servingMethods(context: RunnerContext): Methods<Exclude<RunnerMethod, "initialize">> {
    return {
      "sys.ping": () => ({}),
      "sys.addRoot": async ({ path }) => {
        await context.roots.add(path);
        return {};
      },
      shutdown: () => {
        void this.end();
        return {};
      },
      ...fileMethods(context),
      ...searchMethods(context),
      ...processMethods(context),
      ...shellMethods(context),
      ...terminalMethods(context),
    };
  }
}

async function realFolder(path: string): Promise<string> {
  const real = await realpath(path);
  if (!(await stat(real)).isDirectory()) throw ioError("ENOTDIR", `'${path}' is not a folder`);
  return real;
}

/** The person's own shell when it takes the usual syntax, else the best of the others. */
function shellProgram({ SHELL = "", PATH = "" }: NodeJS.ProcessEnv): string {
  if (/^(bash|zsh|sh)$/.test(basename(SHELL)) && existsSync(SHELL)) return SHELL;
  const places = [...PATH.split(delimiter), "/bin", "/usr/bin"];
  return places.map((folder) => join(folder, "bash")).find((path) => existsSync(path)) ?? "/bin/sh";
}
