/*
 * Adapts host rooms and guest channels to the port interfaces of shared sessions. Secrets go in as
 * text and are turned into pre-shared keys before a room or channel sees them, and the static key
 * is asked for once per opened room or join. After that the ports mostly forward calls and hold no
 * state of their own. A host's peer is a snapshot, while a guest's port reads through to its
 * channel, which outlives reconnects.
 */
import type {
  CoopHostRoom,
  CoopTransport,
  GuestPort,
  JoinOptions,
  OpenRoomOptions,
  PeerPort,
  RoomSecrets,
} from "./coop-transport.ts";
import { type GuestChannel, joinRoom } from "./guest-channel.ts";
import { openHostRoom } from "./host-room.ts";
import { newInviteSecret, pskFromSecret } from "./invite-secret.ts";
import type { KeyPair } from "./noise/x25519.ts";
import type { Peer } from "./peer.ts";
import { createRoom, deleteRoom } from "./relay-rooms.ts";

export interface RelayTransportDeps {
  /** The lasting key of this computer, or on a server of that account. */
  readonly deviceKey: (userId: string | null) => Promise<KeyPair>;
}

/** Turns secrets into keys, and rooms and channels into the ports that shared sessions use. */
export function relayTransport({ deviceKey }: RelayTransportDeps): CoopTransport {
  return {
    createRoom: (relayUrl) => createRoom(relayUrl),
    deleteRoom: (relayUrl, roomId, hostToken) => deleteRoom(relayUrl, roomId, hostToken),
    newSecret: newInviteSecret,
    openHostRoom: (options) => openRoom(options, deviceKey),
    join: (options) => join(options, deviceKey),
  };
}

async function openRoom(
  { relayUrl, roomId, hostToken, secrets, owner = null }: OpenRoomOptions,
  deviceKey: RelayTransportDeps["deviceKey"],
): Promise<CoopHostRoom> {
  // These keys and the member count must come from the same secrets, as the list alone doesn't
  // show whether its first key is the invite's.
  const psks = keysOf(secrets);
  const members = secrets.members.length;
  const staticKey = await deviceKey(owner);
  const room = await openHostRoom({ relayUrl, roomId, hostToken, psks, members, staticKey });
  return {
    onPeer: (listener) => room.onPeer((peer) => listener(peerPort(peer))),
    // Replaces the whole list, so a secret that isn't in `next` is no longer among the room's
    // keys.
    setSecrets: (next) => room.setPsks(keysOf(next), next.members.length),
    onRelayState: (listener) => room.onRelayState(listener),
    close: async () => room.close(),
  };
}

/**
 * The invite comes first, if there is one, then the members in their order. With an invite, member
 * 0 has pskIndex 1; without one it has 0, so an index only means something next to the list it was
 * made from.
 */
const keysOf = ({ invite, members }: RoomSecrets) =>
  [...(invite === null ? [] : [invite]), ...members].map(pskFromSecret);

async function join(
  { relayUrl, roomId, secret, name, version, hostKey, signal, userId = null }: JoinOptions,
  deviceKey: RelayTransportDeps["deviceKey"],
): Promise<GuestPort> {
  const psk = pskFromSecret(secret);
  const staticKey = await deviceKey(userId);
  const hello = { name, version };
  return guestPort(await joinRoom({ relayUrl, roomId, psk, staticKey, hello, hostKey, signal }));
}

/**
 * Key, index and fingerprint are read once, and the fingerprint is copied into a plain array. A
 * guest that reconnects reaches the host as another peer, so these needn't follow it.
 */
function peerPort(peer: Peer): PeerPort {
  return {
    remoteKey: peer.remoteKey,
    pskIndex: peer.pskIndex,
    fingerprint: [...peer.fingerprint],
    send: (message) => peer.send(message),
    letIn: () => peer.letIn(),
    onMessage: (listener) => peer.onMessage(listener),
    // Drops whatever the peer tells about the closing, as the host's listener takes no reason.
    onClose: (listener) => peer.onClose(() => listener()),
    close: () => peer.close(),
  };
}

function guestPort(channel: GuestChannel): GuestPort {
  return {
    // Getters, because the channel stays the same over a reconnect while its fingerprint changes
    // with each handshake. Copied values would go on showing the first one.
    get remoteKey() {
      return channel.remoteKey;
    },
    get fingerprint() {
      return channel.fingerprint;
    },
    send: (message) => channel.send(message),
    letIn: () => channel.letIn(),
    onMessage: (listener) => channel.onMessage(listener),
    onClose: (listener) => channel.onClose(listener),
    onReconnected: (listener) => channel.onReconnected(listener),
    onHost: (listener) => channel.onHost(listener),
    // Gives the channel the key for later handshakes; the session that is already open goes on.
    setSecret: (secret) => channel.setPsk(pskFromSecret(secret)),
    close: () => channel.close(),
  };
}
