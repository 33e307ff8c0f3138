import type { GuestEndReason } from "./channel-end.ts";
import { CoopError } from "./coop-error.ts";
import { CloseCode } from "./relay-protocol.ts";

/** What a close of the relay's connection means to a guest that had a session; null: come back. */
export function endReason(closeCode: number): GuestEndReason | null {
  switch (closeCode) {
    case CloseCode.roomClosed:
      return "room-closed";
    case CloseCode.removed:
      return "removed";
    case CloseCode.refused:
      return "refused";
    default:
      return null;
  }
}

/** What it means to a guest that is joining. */
export function joinFailure(closeCode: number): CoopError {
  switch (closeCode) {
    case CloseCode.handshakes:
      return new CoopError(
        "rate_limited",
        "Too many handshakes with the host; try again in a minute.",
      );
    case CloseCode.roomClosed:
      return new CoopError("room_closed", "That co-op room is closed.");
    case CloseCode.removed:
      return new CoopError("removed", "The host removed you from the room.");
    case CloseCode.refused:
      return new CoopError(
        "refused",
        "The host didn't accept this invite: it may be old, or for another room.",
      );
    default:
      return new CoopError("network", "The connection to the co-op relay dropped.");
  }
}
