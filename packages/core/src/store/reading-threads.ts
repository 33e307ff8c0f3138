import { Worker } from "node:worker_threads";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { Slots } from "../slots.ts";
import type { Database } from "./database.ts";

/** Reads the database and changes nothing. A module exports it under its own name. */
export type Reading<Input, Result> = (database: Database, input: Input) => Result;

export interface ReadingRequest {
  readonly module: string;
  readonly name: string;
  readonly input: unknown;
}

export type ReadingAnswer = { readonly result: unknown } | { readonly error: string };

const MAX_THREADS = 4;
const TIME_LIMIT_MS = 10_000;

/**
 * Threads with connections of their own, for readings whose length depends on what somebody asks: the
 * backend's own thread and everybody else go on meanwhile. Each key has one reading at a time, so that
 * nobody takes up all threads.
 */
export class ReadingThreads {
  readonly #path: string;
  readonly #queue = new KeyedQueue<string>();
  readonly #idle: Worker[] = [];
  readonly #all = new Set<Worker>();
  readonly #slots = new Slots(MAX_THREADS);

  constructor(path: string) {
    this.#path = path;
  }

  run(key: string, request: ReadingRequest): Promise<unknown> {
    return this.#queue.run(key, () =>
      this.#slots.run(async () => {
        const worker = this.#idle.pop() ?? this.#start();
        try {
          return await this.#ask(worker, request);
        } finally {
          if (this.#all.has(worker)) this.#idle.push(worker);
        }
      }),
    );
  }

  close(): void {
    for (const worker of this.#all) void worker.terminate();
    this.#all.clear();
    this.#idle.length = 0;
  }

  #start(): Worker {
    const worker = new Worker(new URL("./reading-worker.ts", import.meta.url), {
      workerData: this.#path,
    });
    this.#all.add(worker);
    worker.on("exit", () => {
      this.#all.delete(worker);
      const place = this.#idle.indexOf(worker);
      if (place >= 0) this.#idle.splice(place, 1);
    });
    worker.unref();
    return worker;
  }

  #ask(worker: Worker, request: ReadingRequest): Promise<unknown> {
    const { promise, resolve, reject } = Promise.withResolvers<unknown>();
    const answered = (answer: ReadingAnswer) => {
      if ("result" in answer) resolve(answer.result);
      else reject(new Error(answer.error));
    };
    const ended = () => reject(new Error("The search was ended."));
    const limit = setTimeout(() => {
      this.#all.delete(worker);
      void worker.terminate();
      reject(new Error("The search took too long. Try rarer words."));
    }, TIME_LIMIT_MS);
    worker.once("message", answered).once("error", reject).once("exit", ended);
    worker.ref();
    worker.postMessage(request);
    return promise.finally(() => {
      clearTimeout(limit);
      worker.off("message", answered).off("error", reject).off("exit", ended);
      worker.unref();
    });
  }
}
