import { promisify } from "node:util";
import { deflate, inflate } from "node:zlib";
import { codeOf } from "../../code-of.ts";
import { inWorker } from "../../in-worker.ts";
import { CoopError } from "../coop-error.ts";
import { jsonBytes } from "./json-bytes.ts";
import { weighsAtMost } from "./json-weight.ts";

/** As JSON, before compression and after. */
export const MAX_MESSAGE_BYTES = 64 * 1024 * 1024;

/** The same for those who haven't been let in. */
export const SMALL_MESSAGE_BYTES = 128 * 1024;

/** What is read at once if it holds little else than text. The rest takes a thread of its own. */
const AT_ONCE_BYTES = 1024 * 1024;
const AT_ONCE_WEIGHT = 50_000;

const COMPRESS_FROM = 8 * 1024;
const UNPACKING_MS = 20_000;

export interface MessageBytes {
  readonly bytes: Uint8Array;
  readonly compressed: boolean;
}

export async function encode(message: unknown): Promise<MessageBytes> {
  const bytes = await jsonBytes(message);
  if (bytes.length > MAX_MESSAGE_BYTES)
    throw new CoopError("too_large", "A co-op message can be at most 64 MiB as JSON.");
  if (bytes.length < COMPRESS_FROM) return { bytes, compressed: false };
  const deflated = await promisify(deflate)(bytes);
  return deflated.length < 0.9 * bytes.length
    ? { bytes: deflated, compressed: true }
    : { bytes, compressed: false };
}

/** Fails for whatever is no message, or one larger than allowed. */
export async function decode(received: MessageBytes, maxBytes: number): Promise<unknown> {
  const json = await unpacked(received, Math.min(maxBytes, AT_ONCE_BYTES));
  if (json && weighsAtMost(AT_ONCE_WEIGHT, json)) return JSON.parse(json.toString());
  if (maxBytes <= AT_ONCE_BYTES) throw new RangeError("The message is too large.");
  const program = new URL("./unpack-worker.ts", import.meta.url);
  const { buffer } = received.bytes;
  // Small buffers share their memory with others.
  const isOwn = buffer instanceof ArrayBuffer && buffer.byteLength === received.bytes.byteLength;
  const handedOver = isOwn ? [buffer] : [];
  const answer = await inWorker(program, { ...received, maxBytes }, UNPACKING_MS, { handedOver });
  if (!Array.isArray(answer)) throw new RangeError("The message takes too much to read.");
  return answer[0];
}

/** Null for a larger message. */
async function unpacked(
  { bytes, compressed }: MessageBytes,
  maxBytes: number,
): Promise<Buffer | null> {
  if (!compressed) return bytes.length > maxBytes ? null : Buffer.from(bytes);
  try {
    return await promisify(inflate)(bytes, { maxOutputLength: maxBytes });
  } catch (error) {
    // A small message may inflate to any size.
    if (codeOf(error) === "ERR_BUFFER_TOO_LARGE") return null;
    throw error;
  }
}
