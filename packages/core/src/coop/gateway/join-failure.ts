/*
 * Turns whatever made a join fail into an error whose text tells the person what to do next. A
 * cancelled call and the relay's own error codes become app errors, while any other value comes
 * back untouched. The timeout text is shared with the host link, which uses it for calls that
 * overran their limit.
 */
import { appError, RpcError, RpcErrorCode } from "@velmora/protocol/rpc/jsonrpc";
import { CoopError } from "../../relay/coop-error.ts";

export const NOT_IN_TIME = "The host’s Velmora didn’t answer in time. Try again while it’s open.";

/** Why somebody couldn't join, in words for them. What the host itself answered stays as it is. */
export function joinFailure(error: unknown): unknown {
  // Nobody but us cancels a greeting, when it takes too long.
  if (error instanceof RpcError && error.code === RpcErrorCode.Cancelled) {
    return appError("host_away", NOT_IN_TIME);
  }
  if (!(error instanceof CoopError)) return error;
  switch (error.code) {
    // Both codes leave the person with the same remedy, a new link, so they merge into one answer.
    case "not_found":
    case "room_closed":
      return appError(
        "not_found",
        "That co-op session isn’t open any more: the host ended it, or the link expired. Ask for a new link.",
      );
    case "refused":
    case "forbidden":
      return appError(
        "forbidden",
        "The host’s session didn’t take this link: a newer one may have replaced it. Ask for a new link.",
      );
    case "full":
      return appError("invalid_request", "That session is full: four people at most.");
    case "host_key_changed":
      return appError(
        "forbidden",
        "The host isn’t on the computer you joined from before. Ask them for a new link to be sure it’s them.",
      );
    case "rate_limited":
      return appError("rate_limited", "Too many tries just now. Wait a minute and try again.");
    case "timeout":
      return appError("host_away", NOT_IN_TIME);
    case "aborted":
      return appError("aborted", "Joining was cancelled.");
    // A relay code without a case above counts as the host being away. The relay's message is set
    // in mid-text here, so it has to end with its own full stop to read well.
    default:
      return appError(
        "host_away",
        `Couldn’t reach the co-op relay: ${error.message} Check the connection and try again.`,
      );
  }
}
