import { Worker } from "node:worker_threads";

export interface PdfRequest {
  readonly id: number;
  readonly bytes: Uint8Array;
  readonly maxChars: number;
}

export type PdfAnswer = { readonly id: number } & (
  | { readonly text: string }
  | { readonly error: string }
);

/**
 * The text of a PDF's pages, each under a line with its number. Once there is more than `maxChars`,
 * further pages aren't read.
 */
export function pdfText(bytes: Uint8Array, maxChars = Number.POSITIVE_INFINITY): Promise<string> {
  if (!reader || reader.ended) reader = new PdfReader();
  return reader.read(bytes, maxChars);
}

/** Loading the library takes a while, so one reader serves the whole process. */
let reader: PdfReader | undefined;

class PdfReader {
  readonly #worker = new Worker(new URL("./pdf-worker.ts", import.meta.url));
  readonly #waiting = new Map<number, PromiseWithResolvers<string>>();
  #lastId = 0;
  ended = false;

  constructor() {
    this.#worker.on("message", (answer: PdfAnswer) => this.#answered(answer));
    const ended = (error: Error) => {
      this.ended = true;
      for (const { reject } of this.#waiting.values()) reject(error);
      this.#waiting.clear();
    };
    this.#worker.on("error", ended);
    this.#worker.on("exit", () => ended(new Error("The PDF reader stopped")));
    this.#worker.unref();
  }

  read(bytes: Uint8Array, maxChars: number): Promise<string> {
    const id = ++this.#lastId;
    const answer = Promise.withResolvers<string>();
    this.#waiting.set(id, answer);
    this.#worker.ref();
    this.#worker.postMessage({ id, bytes, maxChars } satisfies PdfRequest);
    return answer.promise;
  }

  #answered(answer: PdfAnswer): void {
    const waiting = this.#waiting.get(answer.id);
    this.#waiting.delete(answer.id);
    if (this.#waiting.size === 0) this.#worker.unref();
    if ("text" in answer) waiting?.resolve(answer.text);
    else waiting?.reject(new Error(answer.error));
  }
}
