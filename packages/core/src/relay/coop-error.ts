/*
 * Gives failures of the relay a code for programs to branch on and a sentence for people to read.
 * The helpers turn a caught failure or an HTTP status into such an error, so callers can compare
 * `code` and needn't parse text.
 */
import { messageOf } from "../message-of.ts";

export type CoopErrorCode =
  | "not_found"
  | "forbidden"
  | "full"
  | "rate_limited"
  | "protocol"
  | "network"
  | "aborted"
  | "offline"
  | "too_large"
  | "busy"
  | "closed"
  | "timeout"
  | "room_closed"
  | "removed"
  | "refused"
  | "host_key_changed";

/** What went wrong with a relay room or on a channel. */
export class CoopError extends Error {
  override readonly name = "CoopError";
  readonly code: CoopErrorCode;

  constructor(code: CoopErrorCode, message: string) {
    super(message);
    this.code = code;
  }
}

export const offlineError = () =>
  new CoopError("offline", "The co-op link is down; send again after it reconnects.");

/**
 * The caught value may be of any type; only its text is kept, inside the message.
 */
export const unreachableError = (failure: unknown, code: "network" | "aborted" = "network") =>
  new CoopError(code, `The co-op relay can't be reached: ${messageOf(failure)}`);

/** What the relay means by an HTTP status. */
export function statusError(status: number): CoopError {
  switch (status) {
    case 400:
      return new CoopError("protocol", "The relay refused the request.");
    case 403:
      return new CoopError("forbidden", "The relay didn't accept this room's host token.");
    // A GuestChannel that meets this code while reconnecting ends for good as "room-closed".
    case 404:
      return new CoopError(
        "not_found",
        "That co-op room is gone: the host closed it, or it expired.",
      );
    case 409:
      return new CoopError("full", "That co-op room is full.");
    case 429:
      return new CoopError("rate_limited", "Too many attempts; try again in a minute.");
    // A status of 500 ends up here, as "The co-op relay answered 500."
    default:
      return new CoopError("network", `The co-op relay answered ${status}.`);
  }
}
