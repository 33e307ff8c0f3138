import type { HandshakeState } from "./handshake-state.ts";
import { NoiseError } from "./noise-error.ts";
import { KEY_LENGTH } from "./x25519.ts";

/** Each costs a shared secret when a guest knocks. */
const MAX_PSKS = 8;

/** Copies of the keys, if a room may have them. */
export function acceptedPsks(psks: readonly Uint8Array[]): readonly Uint8Array[] {
  if (!Array.isArray(psks) || psks.length > MAX_PSKS)
    throw new Error(`A co-op room accepts at most ${MAX_PSKS} pre-shared keys.`);
  return psks.map(acceptedPsk);
}

export function acceptedPsk(psk: Uint8Array): Uint8Array {
  if (psk.length !== KEY_LENGTH) throw new Error("A pre-shared key is 32 bytes.");
  return new Uint8Array(psk);
}

export interface ProvenKey {
  readonly handshake: HandshakeState;
  readonly payload: Uint8Array;
  readonly pskIndex: number;
}

/** Reads a guest's last message with the one key that it was made with; null if it's none of ours. */
export function provenKey(
  waiting: HandshakeState,
  message: Uint8Array,
  psks: readonly Uint8Array[],
): ProvenKey | null {
  for (const [pskIndex, psk] of psks.entries()) {
    const handshake = waiting.fork(psk);
    try {
      return { handshake, payload: handshake.readMessage(message), pskIndex };
    } catch (error) {
      // Any other failure would come again with every key.
      if (!(error instanceof NoiseError && error.code === "decrypt")) return null;
    }
  }
  return null;
}
