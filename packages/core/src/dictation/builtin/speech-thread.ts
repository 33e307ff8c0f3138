/*
 * Keeps the speech model in a worker thread and hands out one SpeechEngine for each dictation.
 * Requests go out with the dictation's id, and the worker's answers come back through #received(),
 * which finds the dictation by that id in #dictations. A dictation leaves that map when it is
 * closed, when it is answered with "final" or "error", or when the thread ends; later answers for
 * it find nothing and are dropped.
 */
import { Worker } from "node:worker_threads";
import type { SpeechEngine, SpeechEvents } from "../speech-engine.ts";
import type { SpeechAnswer, SpeechRequest, SpeechWorkerData } from "./speech-messages.ts";

interface ThreadEvents {
  /** No dictation is left. */
  readonly onIdle: () => void;
  readonly onEnd: () => void;
}

/** The runtime or the model couldn't be loaded. */
export class SpeechLoadError extends Error {
  override readonly name = "SpeechLoadError";
}

/** The loaded speech model, in a thread of its own. */
export class SpeechThread {
  readonly #worker: Worker;
  readonly #events: ThreadEvents;
  /**
   * Settles once: by "ready", by "failed", or by the thread's end, whichever comes first.
   */
  readonly #loading = Promise.withResolvers<void>();
  readonly #dictations = new Map<number, ThreadDictation>();
  #lastId = 0;

  constructor(workerData: SpeechWorkerData, events: ThreadEvents) {
    this.#events = events;
    this.#worker = new Worker(new URL("./speech-worker.ts", import.meta.url), { workerData });
    // Without this an idle model would keep the process from exiting.
    this.#worker.unref();
    this.#worker.on("message", (answer: SpeechAnswer) => this.#received(answer));
    this.#worker.on("error", (error) => this.#ended(error));
    this.#worker.on("exit", (code) =>
      this.#ended(new Error(`The speech model stopped (${code}).`)),
    );
  }

  /** Ends once the model is loaded. */
  loaded(): Promise<void> {
    return this.#loading.promise;
  }

  get isIdle(): boolean {
    return this.#dictations.size === 0;
  }

  /** @param language the model's code; without it the model finds out */
  open(language: string | undefined, events: SpeechEvents): SpeechEngine {
    // Ids aren't used twice, so a late answer can't reach a newer dictation.
    this.#lastId += 1;
    const id = this.#lastId;
    const dictation = new ThreadDictation(events, {
      // The buffer in transfer is moved to the worker, not copied.
      send: (request, transfer) => this.#worker.postMessage({ ...request, id }, transfer),
      close: () => {
        // A dictation that is already gone posts nothing, so abort() after the end sends no close.
        if (this.#remove(id)) this.#post({ type: "close", id });
      },
    });
    this.#dictations.set(id, dictation);
    this.#post({ type: "open", id, ...(language && { language }) });
    return dictation;
  }

  async stop(): Promise<void> {
    await this.#worker.terminate();
  }

  #received(answer: SpeechAnswer): void {
    switch (answer.type) {
      case "ready":
        this.#loading.resolve();
        return;
      case "failed":
        // Rejected before stop(), because the exit that follows would otherwise set a more general
        // reason.
        this.#loading.reject(
          new SpeechLoadError(`The speech model couldn’t start: ${answer.message}`),
        );
        void this.stop();
        return;
      case "text":
        this.#dictations.get(answer.id)?.heard(answer.text ?? "");
        return;
      case "final":
        this.#remove(answer.id)?.ended(answer.text?.trim());
        return;
      case "error":
        this.#remove(answer.id)?.failed(`The speech model stopped: ${answer.message}`);
    }
  }

  #post(request: SpeechRequest): void {
    this.#worker.postMessage(request);
  }

  #remove(id: number): ThreadDictation | undefined {
    const dictation = this.#dictations.get(id);
    this.#dictations.delete(id);
    // Only a removal that found something can report idleness.
    if (dictation && this.isIdle) this.#events.onIdle();
    return dictation;
  }

  #ended(reason: Error): void {
    this.#loading.reject(reason);
    this.#events.onEnd();
    // The map is emptied before the dictations are told, so that their listeners already find none
    // left here. onIdle isn't called on this path.
    const dictations = [...this.#dictations.values()];
    this.#dictations.clear();
    for (const dictation of dictations) dictation.threadEnded();
  }
}

type Message = Omit<Extract<SpeechRequest, { type: "audio" }>, "id"> | { readonly type: "finish" };

interface Stream {
  send(request: Message, transfer?: ArrayBuffer[]): void;
  close(): void;
}

/** One person's speech. */
class ThreadDictation implements SpeechEngine {
  readonly #events: SpeechEvents;
  readonly #stream: Stream;
  readonly #ending = Promise.withResolvers<string>();
  #text = "";
  #isFinishing = false;
  #isOver = false;

  constructor(events: SpeechEvents, stream: Stream) {
    this.#events = events;
    this.#stream = stream;
    // Fails only for those who wait for it.
    this.#ending.promise.catch(() => {});
  }

  write(pcm: Buffer): void {
    if (this.#isFinishing || this.#isOver) return;
    const samples = new Float32Array(pcm.length / 2);
    // 16-bit samples become numbers from -1 up to just below 1: 16,384 gives 0.5 and -32,768 gives
    // -1.
    for (let at = 0; at < samples.length; at += 1) samples[at] = pcm.readInt16LE(2 * at) / 32_768;
    this.#stream.send({ type: "audio", samples }, [samples.buffer]);
  }

  finish(): Promise<string> {
    if (!this.#isFinishing && !this.#isOver) this.#stream.send({ type: "finish" });
    this.#isFinishing = true;
    return this.#ending.promise;
  }

  abort(): void {
    this.#stream.close();
    // Whoever waits in finish() gets the text heard so far.
    this.ended();
  }

  heard(text: string): void {
    this.#text = text;
    this.#events.onText(text);
  }

  ended(text?: string): void {
    this.#isOver = true;
    // An empty final text falls back on the last one heard.
    this.#ending.resolve(text || this.#text);
  }

  failed(message: string): void {
    this.#isOver = true;
    // The error is told once: through the promise if finish() was called, else through onError.
    if (this.#isFinishing) {
      this.#ending.reject(new Error(message));
      return;
    }
    this.#ending.resolve(this.#text);
    this.#events.onError(message);
  }

  threadEnded(): void {
    this.ended();
    if (!this.#isFinishing) this.#events.onError("The speech model stopped unexpectedly.");
  }
}
