/** One side of an encrypted channel between two devices, which carries JSON values in order. */
export interface ChannelEnd<Reason extends string> {
  readonly open: boolean;
  /** The other side's lasting public key, in base64. */
  readonly remoteKey: string;
  /** Four emoji that both people see alike, as long as nobody sits between them. */
  readonly fingerprint: readonly string[];
  /** Ends once the whole message has left this computer; fails while the other side is away. */
  send(message: unknown): Promise<void>;
  /** What came before anybody listened goes to the first listener. */
  onMessage(listener: (message: unknown) => void): () => void;
  onClose(listener: (reason: Reason) => void): () => void;
  close(): void;
}

/** How a host room stands with the relay. */
export type RelayState = "connected" | "reconnecting" | "closed";

/**
 * Why a guest left a host room: its connection ended, it made a new session, it was removed or the
 * room was left (`closed`), the relay ended the room, or it let this host in no more.
 */
export type PeerEndReason = "left" | "rejoined" | "closed" | "room-closed" | "relay-closed";

/** Why a guest's channel ended for good. */
export type GuestEndReason = "closed" | "room-closed" | "removed" | "refused" | "host-key-changed";
