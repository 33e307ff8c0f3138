import { type ChildProcess, spawn } from "node:child_process";
import { LineSplitter } from "../line-splitter.ts";

/** How a link ended; a link that isn't a process has neither a code nor a signal. */
export interface ChannelExit {
  readonly code: number | null;
  readonly signal: string | null;
}

/** A link that carries whole lines of text both ways. */
export interface LineChannel {
  /** Adds the line's end. Never fails: a line that the link can't take any more is dropped. */
  send(line: string): void;
  /**
   * Registers the one handler of incoming lines, which come without their ends. A channel that can
   * hold back its source does so until the promise that a handler may answer has settled.
   */
  onLine(handler: (line: string) => unknown): void;
  /**
   * Registers a handler that hears of arriving data before its line is whole: a long line over a
   * slow link can take minutes.
   */
  onActivity?(handler: () => void): void;
  readonly closed: Promise<ChannelExit>;
  /** Ends the link at once; `closed` follows. */
  kill(): void;
  /** Why the program couldn't be started; only on links to a program. */
  readonly spawnError?: Error | undefined;
}

export interface ProcessChannelOptions {
  /** The program's whole environment; this process's own when left out. */
  readonly env?: NodeJS.ProcessEnv | undefined;
  /** Gets each line of the program's standard error. */
  readonly onLog?: ((line: string) => void) | undefined;
}

/** Starts a program and speaks with it over its standard input and output. */
export function processChannel(
  command: string,
  args: readonly string[],
  options: ProcessChannelOptions = {},
): LineChannel {
  let child: ChildProcess;
  try {
    child = spawn(command, args, { env: options.env, stdio: "pipe", windowsHide: true });
  } catch (error) {
    // Most failures to start arrive as an event, but some are thrown.
    return unstartedChannel(error instanceof Error ? error : new Error(String(error)));
  }

  let spawnError: Error | undefined;
  child.once("error", (error) => {
    if (child.pid === undefined) spawnError = error;
  });
  // The program may end while a line is on its way to it; `closed` tells that.
  child.stdin?.on("error", () => {});

  let onLine = (_line: string) => {};
  let onActivity = () => {};
  readLines(
    child.stdout,
    (line) => onLine(line),
    () => onActivity(),
  );
  readLines(child.stderr, options.onLog ?? (() => {}));

  return {
    send: (line) => {
      if (child.stdin?.writable) child.stdin.write(`${line}\n`);
    },
    onLine: (handler) => {
      onLine = handler;
    },
    onActivity: (handler) => {
      onActivity = handler;
    },
    closed: new Promise((resolve) => {
      child.once("close", (code, signal) => {
        resolve(spawnError ? { code: null, signal: null } : { code, signal });
      });
    }),
    kill: () => {
      child.kill("SIGKILL");
    },
    get spawnError() {
      return spawnError;
    },
  };
}

function unstartedChannel(spawnError: Error): LineChannel {
  return {
    send: () => {},
    onLine: () => {},
    closed: Promise.resolve({ code: null, signal: null }),
    kill: () => {},
    spawnError,
  };
}

function readLines(
  stream: NodeJS.ReadableStream | null,
  onLine: (line: string) => void,
  onData = () => {},
): void {
  const lines = new LineSplitter(onLine);
  stream?.setEncoding("utf8");
  stream?.on("data", (text: string) => {
    onData();
    lines.push(text);
  });
  stream?.on("end", () => lines.end());
}
