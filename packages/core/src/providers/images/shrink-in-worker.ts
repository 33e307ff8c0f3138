import { once } from "node:events";
import { Worker } from "node:worker_threads";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import type { ShrinkOrder, ShrinkOutcome } from "./shrink-image.ts";

/** Started with the first image and kept, since it takes longer to start than most images do. */
let worker: Worker | undefined;
/** One image after another: a decoded one takes up to 400 MB. */
const turns = new KeyedQueue<"image">();

/** Decoding and up to 20 encodings take seconds, in which the backend has to go on. */
export function shrinkInWorker(order: ShrinkOrder): Promise<ShrinkOutcome> {
  return turns.run("image", async () => {
    worker ??= startWorker();
    const current = worker;
    current.ref();
    try {
      const answer = once(current, "message");
      current.postMessage(order);
      const [outcome] = await answer;
      return outcome;
    } catch {
      // The image was too much for it, such as for its memory.
      return "unreadable";
    } finally {
      current.unref();
    }
  });
}

function startWorker(): Worker {
  const started = new Worker(new URL("./shrink-image-worker.ts", import.meta.url));
  // A worker ends with its first error, also with one that comes when nobody waits for it.
  started.on("error", () => {
    worker = undefined;
  });
  return started;
}
