import { Worker } from "node:worker_threads";
import { RpcError } from "@velmora/protocol/rpc/jsonrpc";
import { RunnerErrorCode } from "@velmora/protocol/runner";
import { cancelled } from "./errors.ts";
import type { JobAnswer, JobInput, JobName, JobOutput } from "./jobs.ts";

const MAX_WORKERS = 8;
const IDLE_MS = 60_000;

interface Task {
  readonly name: JobName;
  readonly input: unknown;
  readonly done: (answer: JobAnswer) => void;
}

/**
 * Runs what reads much or computes long beside the event loop, which has to answer meanwhile.
 * Cancelling a job ends its worker: a job is plain code that never looks up.
 */
export class WorkerPool {
  readonly #source: string;
  readonly #waiting: Task[] = [];
  readonly #idle = new Map<Worker, NodeJS.Timeout>();
  readonly #busy = new Map<Worker, Task>();

  /** `source` is the whole program, which serves jobs when it finds itself in a worker. */
  constructor(source: string) {
    this.#source = source;
  }

  async run<Name extends JobName>(
    name: Name,
    input: JobInput<Name>,
    signal: AbortSignal,
  ): Promise<JobOutput<Name>> {
    if (signal.aborted) throw cancelled();
    const answer = await new Promise<JobAnswer>((done) => {
      const task = { name, input, done };
      this.#start(task);
      signal.addEventListener("abort", () => this.#cancel(task), { once: true });
    });
    if (signal.aborted) throw cancelled();
    if (answer.error) {
      throw new RpcError(answer.error.code, answer.error.message, answer.error.data);
    }
    return answer.result as JobOutput<Name>;
  }

  #start(task: Task): void {
    const worker = this.#freeWorker();
    if (!worker) {
      this.#waiting.push(task);
      return;
    }
    this.#busy.set(worker, task);
    worker.postMessage({ name: task.name, input: task.input });
  }

  #freeWorker(): Worker | null {
    for (const [worker, expiry] of this.#idle) {
      clearTimeout(expiry);
      this.#idle.delete(worker);
      return worker;
    }
    return this.#busy.size < MAX_WORKERS ? this.#newWorker() : null;
  }

  #newWorker(): Worker {
    const worker = new Worker(this.#source, { eval: true });
    worker.on("message", (answer: JobAnswer) => {
      const task = this.#busy.get(worker);
      // Cancelled when it was just done: the worker is ending and can't take another task.
      if (!task) return;
      task.done(answer);
      this.#busy.delete(worker);
      this.#idle.set(
        worker,
        setTimeout(() => {
          this.#idle.delete(worker);
          void worker.terminate();
        }, IDLE_MS),
      );
      this.#startNext();
    });
    // A worker that ran out of memory ends; its exit fails the task.
    let failure = "The worker ended before it answered";
    worker.on("error", (error) => {
      failure = error.message;
    });
    worker.on("exit", () => {
      const task = this.#busy.get(worker);
      if (!task) return;
      this.#busy.delete(worker);
      task.done({ error: { code: RunnerErrorCode.Internal, message: failure } });
      this.#startNext();
    });
    return worker;
  }

  #startNext(): void {
    const next = this.#waiting.shift();
    if (next) this.#start(next);
  }

  #cancel(task: Task): void {
    task.done({});
    const place = this.#waiting.indexOf(task);
    if (place !== -1) this.#waiting.splice(place, 1);
    const [worker] = [...this.#busy].find(([, running]) => running === task) ?? [];
    if (!worker) return;
    // Others needn't wait for its end, which never comes while a dead disk holds it.
    this.#busy.delete(worker);
    void worker.terminate();
    this.#startNext();
  }
}
