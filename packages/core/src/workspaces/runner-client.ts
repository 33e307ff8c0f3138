/*
 * Carries calls, their answers and events between this process and a runner, as JSON-RPC messages
 * of one line each. A call gets a number and waits in a map until the answer with that number, an
 * abort or the end of the link settles it; messages with a method go to the listeners instead. A
 * heartbeat runs from construction on and kills a channel that stays silent. Every ending, whether
 * a crash, a kill or a shutdown, passes through the channel's `closed` promise, which fails what
 * still waits.
 */
import { join } from "node:path";
import { CANCEL_METHOD, isRecord, RpcError } from "@velmora/protocol/rpc/jsonrpc";
import {
  RUNNER_PROTOCOL_VERSION,
  RunnerErrorCode,
  type RunnerEvents,
  type RunnerMethod,
  type RunnerParams,
  type RunnerResult,
  runnerBinaryName,
} from "@velmora/protocol/runner";
import { Listeners } from "../listeners.ts";
import { parseJson } from "../loose-values.ts";
import { type ChannelExit, type LineChannel, processChannel } from "./line-channel.ts";

const PING_MS = 10_000;
/** Pings that may stay without any sign of life. */
const MISSED_PINGS = 4;
const SHUTDOWN_MS = 3_000;

export interface RunnerIdentity {
  readonly name: string;
  readonly version: string;
}

const DEFAULT_IDENTITY: RunnerIdentity = { name: "velmora-core", version: "0" };

export interface RunnerStart {
  readonly binaryPath: string;
  /** The folders that the runner may work in; the first is the workspace's root. */
  readonly roots: readonly string[];
  readonly env?: NodeJS.ProcessEnv | undefined;
  readonly onLog?: ((line: string) => void) | undefined;
  /** A program that confines the runner. */
  readonly wrap?: { readonly command: string; readonly args: readonly string[] } | undefined;
}

/**
 * Each root becomes a pair of arguments: `/a` and `/b` give `--stdio --root /a --root /b`. With
 * `wrap`, the confining program is started instead and gets the runner's path and arguments after
 * its own.
 */
export function spawnRunner({ binaryPath, roots, env, onLog, wrap }: RunnerStart): LineChannel {
  const args = ["--stdio", ...roots.flatMap((root) => ["--root", root])];
  return wrap
    ? processChannel(wrap.command, [...wrap.args, binaryPath, ...args], { env, onLog })
    : processChannel(binaryPath, args, { env, onLog });
}

/** The runner's build for this machine, in the folder that holds all builds. */
export const hostRunnerBinary = (folder: string): string =>
  join(folder, runnerBinaryName(process.platform, process.arch));

export interface RunnerCallOptions {
  readonly signal?: AbortSignal | undefined;
}

interface PendingCall {
  answered(result: unknown): void;
  failed(error: RpcError): void;
}

/** Speaks with one runner for as long as its link lives; it never reconnects. */
export class RunnerClient {
  /** Completes once every call that was waiting has failed. */
  readonly exited: Promise<ChannelExit>;

  readonly #channel: LineChannel;
  readonly #pending = new Map<number, PendingCall>();
  readonly #listeners = new Map<string, Listeners<unknown>>();
  readonly #heartbeat: NodeJS.Timeout;
  #info: RunnerResult<"initialize"> | null = null;
  #nextId = 1;
  #exit: ChannelExit | null = null;
  /** Pings sent since the runner last gave a sign of life. */
  #unanswered = 0;
  /**
   * Set just before the heartbeat kills the channel, so that waiting calls hear of a lost
   * connection instead of an exit code.
   */
  #lost = false;

  static spawn(
    options: RunnerStart & { readonly client?: RunnerIdentity | undefined },
  ): Promise<RunnerClient> {
    return RunnerClient.connect(spawnRunner(options), options.client);
  }

  /** Completes the handshake over an open channel, which the client owns from then on. */
  static async connect(
    channel: LineChannel,
    client: RunnerIdentity = DEFAULT_IDENTITY,
  ): Promise<RunnerClient> {
    const runner = new RunnerClient(channel);
    try {
      // There is no time limit of its own here; a runner that never answers is given up by the
      // heartbeat, which is already running.
      runner.#info = await runner.call("initialize", {
        protocolVersion: RUNNER_PROTOCOL_VERSION,
        client: { ...client },
      });
      return runner;
    } catch (error) {
      // Nobody else holds the channel, so a failed handshake must end it. When the program
      // couldn't be started, that error says more than the failed call does.
      channel.kill();
      throw channel.spawnError ?? error;
    }
  }

  private constructor(channel: LineChannel) {
    this.#channel = channel;
    channel.onLine((line) => this.#receive(line));
    channel.onActivity?.(() => this.#showedLife());
    this.#heartbeat = setInterval(() => this.#beat(), PING_MS);
    // The heartbeat alone must not keep the process from ending.
    this.#heartbeat.unref();
    // The waiting calls are failed inside this step, which is why they fail before anyone who
    // awaits `exited` goes on.
    this.exited = channel.closed.then((exit) => {
      this.#ended(exit);
      return exit;
    });
  }

  /** The runner's answer to the handshake. */
  get info(): RunnerResult<"initialize"> {
    if (!this.#info) throw new Error("The runner hasn't answered the handshake yet");
    return this.#info;
  }

  /**
   * Stays true after `kill` until the channel reports its end.
   */
  get alive(): boolean {
    return this.#exit === null;
  }

  /** Waits for the answer without a time limit; only `signal` or the link's end cut it short. */
  call<Method extends RunnerMethod>(
    method: Method,
    params: RunnerParams<Method>,
    { signal }: RunnerCallOptions = {},
  ): Promise<RunnerResult<Method>> {
    return new Promise((resolve, reject) => {
      // Checked before an id is taken, so a call that is cancelled beforehand sends neither a
      // request nor a cancellation.
      if (signal?.aborted) return reject(cancelled());
      if (this.#exit) {
        return reject(new RpcError(RunnerErrorCode.Internal, "Runner is not running"));
      }
      const id = this.#nextId++;
      const onAbort = () => {
        // With the entry gone, an answer that still arrives is dropped. The caller doesn't wait
        // for the runner to confirm the cancellation.
        this.#pending.delete(id);
        this.#send({ method: CANCEL_METHOD, params: { id } });
        reject(cancelled());
      };
      signal?.addEventListener("abort", onAbort, { once: true });
      // Entered before the request is sent, so that even an immediate answer finds it. Both ways
      // out remove the abort listener; otherwise a later abort would send a cancellation for a
      // call that is over.
      this.#pending.set(id, {
        answered: (result) => {
          signal?.removeEventListener("abort", onAbort);
          resolve(result as RunnerResult<Method>);
        },
        failed: (error) => {
          signal?.removeEventListener("abort", onAbort);
          reject(error);
        },
      });
      this.#send({ id, method, params });
    });
  }

  /** Returns the function that ends the subscription. */
  on<Event extends keyof RunnerEvents>(
    event: Event,
    listener: (params: RunnerEvents[Event]) => void,
  ): () => void {
    // The listeners of one event share a list, made at the first subscription; an event without a
    // list is dropped.
    const listeners = this.#listeners.get(event) ?? new Listeners<unknown>();
    this.#listeners.set(event, listeners);
    return listeners.add(listener as (params: unknown) => void);
  }

  /** Asks the runner to end, and ends it when it doesn't. */
  async shutdown(timeoutMs = SHUTDOWN_MS): Promise<ChannelExit> {
    if (this.#exit) return this.#exit;
    // `exited` is awaited without a limit, so this timer is what ends a runner that ignores the
    // request.
    const timer = setTimeout(() => this.kill(), timeoutMs);
    // Only the exit counts. The request may well fail because the link ends before its answer, and
    // that must not become an unhandled rejection.
    this.call("shutdown", {}).catch(() => {});
    const exit = await this.exited;
    clearTimeout(timer);
    return exit;
  }

  kill(): void {
    this.#channel.kill();
  }

  #send(message: Readonly<Record<string, unknown>>): void {
    this.#channel.send(JSON.stringify({ jsonrpc: "2.0", ...message }));
  }

  #showedLife(): void {
    this.#unanswered = 0;
  }

  #receive(line: string): void {
    // Comes before parsing, so a broken line counts as a sign of life too.
    this.#showedLife();
    const message = parseJson(line);
    if (!isRecord(message)) return;
    // Whatever has a method is taken for an event, even if it also carries an id.
    if ("method" in message) {
      this.#listeners.get(String(message.method))?.tell(message.params);
      return;
    }
    if (typeof message.id !== "number") return;
    const call = this.#pending.get(message.id);
    // Nobody waits under this id any more, for example after a cancellation.
    if (!call) return;
    this.#pending.delete(message.id);
    // An `error` of null counts as none; any other value fails the call, even next to a result.
    if (message.error === undefined || message.error === null) call.answered(message.result);
    else call.failed(runnerError(message.error));
  }

  #beat(): void {
    // Each beat adds one and any sign of life sets the count back to zero. After four silent beats
    // the fifth kills, about 50 seconds after the last sign at most.
    if (this.#unanswered >= MISSED_PINGS) {
      this.#lost = true;
      this.#channel.kill();
      return;
    }
    this.#unanswered++;
    // The answer's content doesn't matter, since its arrival alone resets the count. An unanswered
    // ping waits like any call and fails when the link ends, hence the empty catch.
    this.call("sys.ping", {}).catch(() => {});
  }

  #ended(exit: ChannelExit): void {
    // From here on `alive` is false and new calls are rejected, so nothing can be added to the map
    // that would wait forever.
    this.#exit = exit;
    clearInterval(this.#heartbeat);
    const reason = this.#lost
      ? "The runner stopped answering; the connection to it was lost."
      : `Runner exited (code ${exit.code}, signal ${exit.signal})`;
    for (const call of this.#pending.values()) {
      call.failed(new RpcError(RunnerErrorCode.Internal, reason));
    }
    this.#pending.clear();
  }
}

const cancelled = () => new RpcError(RunnerErrorCode.Cancelled, "Cancelled");

/**
 * An error that is no object, such as the text "no", becomes the message of an internal error;
 * otherwise the runner's code, message and data are passed on.
 */
function runnerError(error: unknown): RpcError {
  if (!isRecord(error)) return new RpcError(RunnerErrorCode.Internal, String(error));
  return new RpcError(Number(error.code), String(error.message), error.data);
}
