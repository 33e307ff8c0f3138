/*
 * Filters lines off the main thread, which a slow expression would otherwise block.
 */
import { parentPort, workerData } from "node:worker_threads";

const { text, pattern }: { readonly text: string; readonly pattern: string } = workerData;
const shape = new RegExp(pattern);
parentPort?.postMessage(
  text
    .split("\n")
    .filter((line) => shape.test(line))
    .join("\n"),
);
