import type { KeyPair } from "./noise/x25519.ts";
import type { RelayTiming } from "./relay-timing.ts";

export interface HostRoomOptions {
  readonly relayUrl: string;
  readonly roomId: string;
  readonly hostToken: string;
  readonly staticKey: KeyPair;
  /** A guest must prove one of these, of 32 bytes each; at most 8. */
  readonly psks: readonly Uint8Array[];
  /** How many of them, at the end, belong to one person each whom the host has let in. */
  readonly members?: number;
  readonly knownPeers?: KnownPeers;
  readonly timing?: Partial<RelayTiming>;
}

/** Public keys, in base64 or as bytes, or what tells whether a key is known. */
export type KnownPeers = readonly (string | Uint8Array)[] | ((publicKey: Uint8Array) => boolean);
