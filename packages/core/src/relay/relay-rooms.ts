import { rec } from "../loose-values.ts";
import { CoopError, statusError, unreachableError } from "./coop-error.ts";
import { hostHeaders, isHostToken, isRoomId, roomsUrl } from "./relay-protocol.ts";

export interface RelayRoom {
  readonly roomId: string;
  /** Lets its owner in as the host, and delete the room. */
  readonly hostToken: string;
}

const ANSWER_MS = 15_000;

export async function createRoom(
  relayUrl: string,
  { signal }: { readonly signal?: AbortSignal } = {},
): Promise<RelayRoom> {
  // Whatever else is to happen to the session that wants the room waits for it.
  const limit = AbortSignal.timeout(ANSWER_MS);
  const request = { method: "POST", signal: signal ? AbortSignal.any([signal, limit]) : limit };
  const response = await fetch(roomsUrl(relayUrl), request).catch((error) => {
    throw unreachableError(error, signal?.aborted ? "aborted" : "network");
  });
  if (response.status !== 201) throw statusError(response.status);
  const { roomId, hostToken } = rec(await response.json());
  if (!isRoomId(roomId) || !isHostToken(hostToken))
    throw new CoopError("protocol", "The co-op relay sent something unexpected.");
  return { roomId, hostToken };
}

/** Closes the room for everybody in it. One that is gone already is no failure. */
export async function deleteRoom(
  relayUrl: string,
  roomId: string,
  hostToken: string,
): Promise<void> {
  const request = { method: "DELETE", headers: hostHeaders(hostToken) };
  const response = await fetch(`${roomsUrl(relayUrl)}/${roomId}`, request).catch((error) => {
    throw unreachableError(error);
  });
  if (response.status !== 204 && response.status !== 404) throw statusError(response.status);
}
