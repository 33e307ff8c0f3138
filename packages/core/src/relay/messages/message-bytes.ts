import { promisify } from "node:util";
import { deflate, inflate } from "node:zlib";
import { CoopError } from "../coop-error.ts";

/** As JSON, before compression and after. */
export const MAX_MESSAGE_BYTES = 64 * 1024 * 1024;

const COMPRESS_FROM = 8 * 1024;

export interface MessageBytes {
  readonly bytes: Uint8Array;
  readonly compressed: boolean;
}

export async function encode(message: unknown): Promise<MessageBytes> {
  const bytes = Buffer.from(jsonOf(message));
  if (bytes.length > MAX_MESSAGE_BYTES)
    throw new CoopError("too_large", "A co-op message can be at most 64 MiB as JSON.");
  if (bytes.length < COMPRESS_FROM) return { bytes, compressed: false };
  const deflated = await promisify(deflate)(bytes);
  return deflated.length < 0.9 * bytes.length
    ? { bytes: deflated, compressed: true }
    : { bytes, compressed: false };
}

export async function decode({ bytes, compressed }: MessageBytes): Promise<unknown> {
  // A small message may inflate to any size.
  const limit = { maxOutputLength: MAX_MESSAGE_BYTES };
  const json = compressed ? await promisify(inflate)(bytes, limit) : Buffer.from(bytes);
  return JSON.parse(json.toString());
}

function jsonOf(message: unknown): string {
  const refusal = "Only JSON values can be sent.";
  let json: string | undefined;
  try {
    json = JSON.stringify(message);
  } catch (cause) {
    throw new TypeError(refusal, { cause });
  }
  if (json === undefined) throw new TypeError(refusal);
  return json;
}
