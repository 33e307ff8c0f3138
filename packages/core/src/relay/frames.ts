/** Frames are `prefix | type | body`. On the host's link the prefix is the guest's slot byte. */
export const FrameType = {
  /** The three messages of a handshake: the guest's, the host's, the guest's. */
  hello1: 1,
  hello2: 2,
  hello3: 3,
  /** A sealed plain message. */
  data: 4,
  /** The host has no session with this guest, which then makes a new one. */
  reset: 5,
} as const;

const ATTEMPT_BYTES = 4;

export interface HandshakeBody {
  /** The guest's number for this handshake, so that late answers to an older one are known. */
  readonly attempt: number;
  readonly message: Uint8Array;
}

export function handshakeFrame(
  prefix: Uint8Array,
  type: number,
  { attempt, message }: HandshakeBody,
): Uint8Array {
  const number = Buffer.alloc(ATTEMPT_BYTES);
  number.writeUInt32LE(attempt);
  return Buffer.concat([prefix, Uint8Array.of(type), number, message]);
}

export function readHandshake(body: Uint8Array): HandshakeBody | null {
  if (body.length < ATTEMPT_BYTES) return null;
  const attempt = Buffer.from(body.subarray(0, ATTEMPT_BYTES)).readUInt32LE();
  return { attempt, message: body.subarray(ATTEMPT_BYTES) };
}
