import type { GuestEndReason, RelayState } from "./channel-end.ts";

/** The few ports by which shared sessions reach the relay. They know secrets, but no keys. */
export interface CoopTransport {
  createRoom(relayUrl: string): Promise<{ readonly roomId: string; readonly hostToken: string }>;
  /** Closes the room for everyone. */
  deleteRoom(relayUrl: string, roomId: string, hostToken: string): Promise<void>;
  newSecret(): string;
  /** Ends once the relay has let the host in. */
  openHostRoom(options: OpenRoomOptions): Promise<CoopHostRoom>;
  /** Ends once the host has let this guest in. */
  join(options: JoinOptions): Promise<GuestPort>;
}

export interface OpenRoomOptions {
  readonly relayUrl: string;
  readonly roomId: string;
  readonly hostToken: string;
  readonly secrets: RoomSecrets;
  /** Whose device key the room shows. */
  readonly owner?: string | null;
}

/** A guest must know one of these; at most 8. */
export interface RoomSecrets {
  /** Anybody may have it. */
  readonly invite: string | null;
  /** One for each guest who was let in. */
  readonly members: readonly string[];
}

export interface JoinOptions {
  readonly relayUrl: string;
  readonly roomId: string;
  readonly secret: string;
  readonly name: string;
  readonly version: string;
  /** The only device key that is accepted of the host, in base64. */
  readonly hostKey?: string;
  readonly signal?: AbortSignal;
  readonly userId?: string | null;
}

export interface CoopHostRoom {
  onPeer(listener: (peer: PeerPort) => void): () => void;
  /** For later handshakes; those who are here stay. */
  setSecrets(secrets: RoomSecrets): void;
  onRelayState(listener: (state: RelayState) => void): () => void;
  /** Leaves the room, which stays at the relay. */
  close(): Promise<void>;
}

/** What both sides of a channel can do. */
interface MessagePort {
  /** Ends once the whole message has left this computer; fails while the link is down. */
  send(message: unknown): Promise<void>;
  /** Until then the other side is a stranger, whose messages have to be small. */
  letIn(): void;
  /** What came before anybody listened goes to the first listener. */
  onMessage(listener: (message: unknown) => void): () => void;
}

/** A guest, as the host sees it. */
export interface PeerPort extends MessagePort {
  readonly remoteKey: string;
  /** Which of the room's secrets the guest knew. */
  readonly pskIndex: number;
  readonly fingerprint: readonly string[];
  onClose(listener: () => void): () => void;
  /** Removes the guest. */
  close(): void;
}

/** The host, as a guest sees it. */
export interface GuestPort extends MessagePort {
  readonly remoteKey: string;
  /** Changes with each new session. */
  readonly fingerprint: readonly string[];
  /** Ended for good: only "closed" was this side's own doing. */
  onClose(listener: (reason: GuestEndReason) => void): () => void;
  /** The channel can be used again after a gap. */
  onReconnected(listener: () => void): () => void;
  /** The host came or went. */
  onHost(listener: (present: boolean) => void): () => void;
  /** For later handshakes. */
  setSecret(secret: string): void;
  close(): void;
}
