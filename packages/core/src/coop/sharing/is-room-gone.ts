import { CoopError, type CoopErrorCode } from "../../relay/coop-error.ts";

const GONE: ReadonlySet<CoopErrorCode> = new Set([
  "room_closed",
  "not_found",
  "removed",
  "refused",
]);

/** Whether a failed join means that the sharer lets us in no more, rather than that they are away. */
export const isRoomGone = (failure: unknown): boolean =>
  failure instanceof CoopError && GONE.has(failure.code);
