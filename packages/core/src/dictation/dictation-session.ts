import { randomUUID } from "node:crypto";
import type { DictationUpdate } from "@velmora/protocol/dictation";
import { after } from "../after.ts";
import type { Clock } from "../clock.ts";
import { ChunkOrder } from "./chunk-order.ts";
import type { SpeechEngine } from "./speech-engine.ts";

/** How long a service may take for the last words. */
const FINISH_MS = 15_000;

export interface SessionOptions {
  /** The connection that dictates. */
  readonly owner: object;
  readonly userId: string;
  readonly clock: Pick<Clock, "sleep">;
  /** Reaches the owner. */
  readonly send: (update: DictationUpdate) => void;
}

/** One dictation in progress. Until its engine is open, it keeps the sound. */
export class DictationSession {
  readonly id = randomUUID();
  readonly owner: object;
  readonly userId: string;
  /** The words so far. */
  text = "";
  isStopping = false;
  /** The owner hears nothing more of it. */
  isDropped = false;
  readonly #options: SessionOptions;
  readonly #chunks = new ChunkOrder((chunk) => this.#write(chunk));
  readonly #early: Buffer[] = [];
  #engine: SpeechEngine | undefined;
  #stopIdle = () => {};
  #stopLimit = () => {};

  constructor(options: SessionOptions) {
    this.#options = options;
    this.owner = options.owner;
    this.userId = options.userId;
  }

  /** Sends the words so far, and why there won't be more. */
  send(error?: string): void {
    const { id, text } = this;
    this.#options.send({ id, text, ...(error !== undefined && { error }) });
  }

  opened(engine: SpeechEngine): void {
    this.#engine = engine;
    for (const chunk of this.#early.splice(0)) engine.write(chunk);
  }

  hear(seq: number, pcm: Buffer): ReturnType<ChunkOrder["add"]> {
    return this.#chunks.add(seq, pcm);
  }

  /** Begins anew with each piece of sound. */
  limitSilence(ms: number, act: () => void): void {
    this.#stopIdle();
    this.#stopIdle = after(this.#options.clock, ms, act);
  }

  limitLength(ms: number, act: () => void): void {
    this.#stopLimit = after(this.#options.clock, ms, act);
  }

  async finish(): Promise<string> {
    this.isStopping = true;
    this.#stopTimers();
    if (this.#engine) this.text = await this.#lastWords(this.#engine);
    return this.text;
  }

  /** Those so far, when the service doesn't come to an end. */
  #lastWords(engine: SpeechEngine): Promise<string> {
    const { promise, resolve, reject } = Promise.withResolvers<string>();
    const stopWaiting = after(this.#options.clock, FINISH_MS, () => {
      engine.abort();
      resolve(this.text);
    });
    engine.finish().then(resolve, reject);
    return promise.finally(stopWaiting);
  }

  drop(): void {
    this.isDropped = true;
    this.#stopTimers();
    this.#engine?.abort();
  }

  #stopTimers(): void {
    this.#stopIdle();
    this.#stopLimit();
  }

  #write(chunk: Buffer): void {
    if (this.#engine) this.#engine.write(chunk);
    else this.#early.push(chunk);
  }
}
