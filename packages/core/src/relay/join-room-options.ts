import type { Hello } from "./hello.ts";
import type { KeyPair } from "./noise/x25519.ts";
import type { RelayTiming } from "./relay-timing.ts";

export interface JoinRoomOptions {
  readonly relayUrl: string;
  readonly roomId: string;
  readonly staticKey: KeyPair;
  readonly psk: Uint8Array;
  /** The only key that is accepted of the host, in base64 or as bytes. */
  readonly hostKey?: string | Uint8Array;
  readonly hello: Hello;
  readonly timing?: Partial<RelayTiming>;
  /** Cancels the first join. */
  readonly signal?: AbortSignal;
  /** For the first join: two minutes, if absent. */
  readonly timeoutMs?: number;
  readonly onStatus?: (status: JoinStatus) => void;
}

export type JoinStatus = "connecting" | "waiting-for-host" | "handshaking";
