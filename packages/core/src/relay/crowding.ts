import type { GuestSlot } from "./guest-slot.ts";
import type { Peer } from "./peer.ts";
import { CloseCode } from "./relay-protocol.ts";

export interface RoomPeople {
  /** All connections but the host's, the newest last. */
  readonly slots: ReadonlyMap<number, GuestSlot>;
  /** Those whose handshake is complete. */
  readonly peers: ReadonlyMap<number, Peer>;
  /** How many connections the relay takes besides the host's. */
  readonly places: number;
  /** How many people the host has let in, whether they are here or not. */
  readonly members: number;
}

/**
 * Which connections have to go from a full room, and why: the relay lets in anybody who knows the
 * room, and would turn away people who were let in before.
 */
export function crowdingOut(
  { slots, peers, places, members }: RoomPeople,
  isLate: (slot: GuestSlot) => boolean,
): { readonly slot: number; readonly code: number }[] {
  if (slots.size < places) return [];
  const silent = [...slots].filter(([slot]) => !peers.has(slot));
  // One that has just come may be somebody who comes back.
  if (silent.length > 0) {
    const late = silent.filter(([, guest]) => isLate(guest));
    return late.map(([slot]) => ({ slot, code: CloseCode.handshakes }));
  }
  const here = [...peers.values()];
  const stranger = here.findLast(({ isIn }) => !isIn);
  const isSomebodyAway = here.filter(({ isIn }) => isIn).length < members;
  return isSomebodyAway && stranger ? [{ slot: stranger.slot, code: CloseCode.removed }] : [];
}
