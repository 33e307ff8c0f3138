/*
 * Turns lines of JSON into calls of methods and writes the answers to the outbox. A request gets
 * an abort controller, kept under its id while it runs, so that a cancel notification can reach
 * it. Its params are checked against the method's schema before the method sees them. Failures on
 * the way become error answers, and notifications get no answer.
 */
import {
  CANCEL_METHOD,
  isNotification,
  isRecord,
  isRequest,
  RpcError,
  type RpcId,
  type RpcRequest,
} from "@velmora/protocol/rpc/jsonrpc";
import { RunnerErrorCode, type RunnerMethod, runnerMethods } from "@velmora/protocol/runner";
import { errorBody, invalidParams } from "./errors.ts";
import type { Methods } from "./methods.ts";
import type { Outbox } from "./outbox.ts";

/** Answers the client's requests, any number at once, each as soon as it is done. */
export class Requests {
  readonly #outbox: Outbox;
  readonly #methods: () => Partial<Methods<RunnerMethod>>;
  readonly #running = new Map<RpcId, AbortController>();
  /**
   * Kept so that `allAnswered` can wait for them; each leaves the set when it is done.
   */
  readonly #answers = new Set<Promise<void>>();

  /** `methods` gives those that can be called by now: only `initialize` at first. */
  constructor(outbox: Outbox, methods: () => Partial<Methods<RunnerMethod>>) {
    this.#outbox = outbox;
    this.#methods = methods;
  }

  receive(line: string): void {
    let message: unknown;
    try {
      message = JSON.parse(line);
    } catch {
      this.#refuse(null, RunnerErrorCode.ParseError, "This line isn't JSON");
      return;
    }
    if (isNotification(message)) {
      if (message.method === CANCEL_METHOD && isRecord(message.params))
        this.#cancel(message.params.id);
    } else if (isRequest(message)) {
      // The callback runs in a later turn, when `answer` has been assigned.
      const answer = this.#answer(message).finally(() => this.#answers.delete(answer));
      this.#answers.add(answer);
    } else {
      const id = isRecord(message) && typeof message.id === "number" ? message.id : null;
      this.#refuse(id, RunnerErrorCode.InvalidRequest, "This isn't a request");
    }
  }

  /**
   * Waits for the requests that are running at this moment, not for those that come in meanwhile.
   */
  async allAnswered(): Promise<void> {
    await Promise.all(this.#answers);
  }

  async #answer({ id, method, params }: RpcRequest): Promise<void> {
    const controller = new AbortController();
    this.#running.set(id, controller);
    try {
      // Awaited within the `try`, so a method's rejected promise is caught like an error thrown
      // before it was called.
      const result = await this.#call(method, params ?? {}, controller.signal);
      this.#outbox.answer({ jsonrpc: "2.0", id, result });
    } catch (error) {
      // After a cancel, any failure is told as Cancelled. A method that finishes nonetheless has
      // its result sent.
      if (controller.signal.aborted) this.#refuse(id, RunnerErrorCode.Cancelled, "Cancelled");
      else this.#outbox.answer({ jsonrpc: "2.0", id, error: errorBody(error) });
    } finally {
      this.#running.delete(id);
    }
  }

  #call(method: string, params: unknown, signal: AbortSignal): unknown {
    if (!isMethod(method)) {
      throw new RpcError(RunnerErrorCode.MethodNotFound, `Unknown method ${method}`);
    }
    // Asked for at each call, as the set of methods may have grown since the last.
    const answer = this.#methods()[method] as
      | ((params: unknown, signal: AbortSignal) => unknown)
      | undefined;
    if (!answer) {
      throw new RpcError(RunnerErrorCode.NotInitialized, "The first call must be initialize");
    }
    const input = runnerMethods[method].params.safeParse(params);
    if (!input.success) {
      const [issue] = input.error.issues;
      throw invalidParams(`Invalid params: ${issue?.path.join(".")}: ${issue?.message}`);
    }
    return answer(input.data, signal);
  }

  #cancel(id: unknown): void {
    // The id of a finished request is no longer in the map, so a late cancel does nothing.
    if (typeof id === "number" || typeof id === "string") this.#running.get(id)?.abort();
  }

  #refuse(id: RpcId, code: number, message: string): void {
    this.#outbox.answer({ jsonrpc: "2.0", id, error: { code, message } });
  }
}

/**
 * Looks at own properties only, or a name such as `toString` would pass for a method.
 */
const isMethod = (method: string): method is RunnerMethod => Object.hasOwn(runnerMethods, method);
