import { parentPort, workerData } from "node:worker_threads";
import { inflateSync } from "node:zlib";
import { weighsAtMost } from "./json-weight.ts";
import type { MessageBytes } from "./message-bytes.ts";

/** Whoever gets the message from this thread needs a tenth of a second for so many values. */
const MAX_WEIGHT = 600_000;

const { bytes, compressed, maxBytes }: MessageBytes & { readonly maxBytes: number } = workerData;
const json = compressed ? inflateSync(bytes, { maxOutputLength: maxBytes }) : Buffer.from(bytes);
// In a list, since a message may be anything, and nothing in place of one that is refused.
parentPort?.postMessage(weighsAtMost(MAX_WEIGHT, json) ? [JSON.parse(json.toString())] : null);
