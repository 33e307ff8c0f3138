/** The largest message on a relay connection in either direction, a host's slot byte included. */
export const MAX_HOST_FRAME = 65_536;

/** What a room allows until its `welcome` says otherwise. The relay has more limits, all its own. */
export const DEFAULT_LIMITS = {
  /** The host and its guests. */
  participants: 4,
  bytesPerSecond: 4 * 1024 * 1024,
  burstBytes: 16 * 1024 * 1024,
  pingMs: 20_000,
} as const;

/** Why a WebSocket of the relay closed. After any code not listed both sides connect again. */
export const CloseCode = {
  normal: 1000,
  /** Another connection of the host took this one's place. */
  replaced: 4000,
  roomClosed: 4004,
  /** The host put this guest out. */
  removed: 4010,
  /** The host turned the guest's handshake down. */
  refused: 4011,
  /** The guest began handshakes too often, or finished none; it may come back. */
  handshakes: 4012,
} as const;

export const isRoomId = (value: unknown): value is string =>
  typeof value === "string" && /^[A-Za-z0-9_-]{22}$/.test(value);

export const isHostToken = (value: unknown): value is string =>
  typeof value === "string" && /^[A-Za-z0-9_-]{43}$/.test(value);

export const roomsUrl = (relayUrl: string): string => `${baseUrl(relayUrl)}/v1/rooms`;

export function socketUrl(relayUrl: string, roomId: string, role: "host" | "guest"): string {
  const url = new URL(`${roomsUrl(relayUrl)}/${roomId}`);
  if (url.protocol === "https:") url.protocol = "wss:";
  if (url.protocol === "http:") url.protocol = "ws:";
  url.searchParams.set("role", role);
  return url.href;
}

export const hostHeaders = (hostToken: string) => ({ authorization: `Bearer ${hostToken}` });

/** Both sides hash it first, so a handshake holds in its own room only. */
export const roomPrologue = (roomId: string): Uint8Array =>
  Buffer.from(`velmora relay room v1\n${roomId}`);

const baseUrl = (relayUrl: string): string => relayUrl.replace(/\/+$/, "");
