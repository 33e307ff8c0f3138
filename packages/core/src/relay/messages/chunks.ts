import { SEAL_BYTES } from "../noise/transport-session.ts";
import { MAX_HOST_FRAME } from "../relay-protocol.ts";
import { MAX_MESSAGE_BYTES } from "./message-bytes.ts";

/** The first byte of a plain message. */
const PlainKind = {
  /** Nothing follows: the host has this guest's session. */
  confirm: 0,
  /** A piece of a JSON message. */
  chunk: 1,
} as const;

const FLAG_ZLIB = 1;

/** `kind | flags | id | index | count`, the last three of 4 bytes each. */
export const CHUNK_HEADER = 14;

/** A full chunk makes exactly the largest frame that a host may send. */
export const CHUNK_BYTES = MAX_HOST_FRAME - 1 - SEAL_BYTES - CHUNK_HEADER;

export const MAX_CHUNKS = Math.ceil(MAX_MESSAGE_BYTES / CHUNK_BYTES);

export interface Chunk {
  readonly compressed: boolean;
  readonly id: number;
  readonly index: number;
  readonly count: number;
  readonly data: Uint8Array;
}

export const confirmation = Uint8Array.of(PlainKind.confirm);

export const isConfirmation = (plaintext: Uint8Array): boolean =>
  plaintext.length === 1 && plaintext[0] === PlainKind.confirm;

export function writeChunk({ compressed, id, index, count, data }: Chunk): Uint8Array {
  const chunk = Buffer.alloc(CHUNK_HEADER + data.length);
  chunk[0] = PlainKind.chunk;
  chunk[1] = compressed ? FLAG_ZLIB : 0;
  chunk.writeUInt32LE(id, 2);
  chunk.writeUInt32LE(index, 6);
  chunk.writeUInt32LE(count, 10);
  chunk.set(data, CHUNK_HEADER);
  return chunk;
}

/** Null when the plain message is no chunk. */
export function readChunk(plaintext: Uint8Array): Chunk | null {
  if (plaintext.length < CHUNK_HEADER || plaintext[0] !== PlainKind.chunk) return null;
  const header = Buffer.from(plaintext.subarray(0, CHUNK_HEADER));
  return {
    compressed: (header.readUInt8(1) & FLAG_ZLIB) !== 0,
    id: header.readUInt32LE(2),
    index: header.readUInt32LE(6),
    count: header.readUInt32LE(10),
    data: plaintext.subarray(CHUNK_HEADER),
  };
}
