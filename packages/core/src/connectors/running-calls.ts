import { AsyncLocalStorage } from "node:async_hooks";
import type { Clock } from "../clock.ts";
import type { ToolCallContext } from "../tools/agent-tool.ts";

class CallTimedOut extends Error {
  override readonly name = "CallTimedOut";
}

/** A call of a connector's tool that hasn't ended yet. */
export class RunningCall {
  readonly sessionId: string;
  readonly callId: string;
  readonly #end = new AbortController();
  readonly #timeoutMs: number;
  readonly #clock: Pick<Clock, "sleep">;
  #questions = 0;
  #timer: AbortController | undefined;

  constructor(
    { sessionId, callId }: Pick<ToolCallContext, "sessionId" | "callId">,
    timeoutMs: number,
    clock: Pick<Clock, "sleep">,
  ) {
    this.sessionId = sessionId;
    this.callId = callId;
    this.#timeoutMs = timeoutMs;
    this.#clock = clock;
    this.#startTimer();
  }

  /** Fires when the call is cancelled, has taken too long or is over. */
  get signal(): AbortSignal {
    return this.#end.signal;
  }

  get timedOut(): boolean {
    return this.signal.reason instanceof CallTimedOut;
  }

  readonly end = (reason?: unknown): void => {
    this.#timer?.abort();
    this.#end.abort(reason);
  };

  /** The time that a person takes to answer doesn't count: the call then gets all of its own again. */
  async whileAsking<Answer>(question: () => Promise<Answer>): Promise<Answer> {
    this.#questions += 1;
    this.#timer?.abort();
    try {
      return await question();
    } finally {
      this.#questions -= 1;
      if (this.#questions === 0 && !this.signal.aborted) this.#startTimer();
    }
  }

  #startTimer(): void {
    const timer = new AbortController();
    this.#timer = timer;
    void this.#clock.sleep(this.#timeoutMs, timer.signal).then(() => {
      if (!timer.signal.aborted) this.end(new CallTimedOut());
    });
  }
}

/** The call in whose exchange with the server the code runs. */
const current = new AsyncLocalStorage<RunningCall | undefined>();

/** Keeps what arrives on a new connection from being taken for a part of the call that opened it. */
export const outsideCalls = <Result>(task: () => Result): Result => current.run(undefined, task);

/** The calls that one server works on. */
export class RunningCalls {
  readonly #calls = new Set<RunningCall>();

  async run<Result>(
    call: RunningCall,
    stopped: AbortSignal,
    task: (signal: AbortSignal) => Promise<Result>,
  ): Promise<Result> {
    const stop = () => call.end(stopped.reason);
    stopped.addEventListener("abort", stop, { once: true });
    if (stopped.aborted) stop();
    this.#calls.add(call);
    try {
      return await current.run(call, () => task(call.signal));
    } finally {
      this.#calls.delete(call);
      call.end();
      stopped.removeEventListener("abort", stop);
    }
  }

  /**
   * The call for which the server asks something now. Over HTTP the question comes within the
   * exchange of its call; a program's could belong to any of them, so it has to be the only one.
   */
  asking(): RunningCall | undefined {
    const own = current.getStore();
    if (own && this.#calls.has(own)) return own;
    const [only] = this.#calls;
    return this.#calls.size === 1 ? only : undefined;
  }
}
