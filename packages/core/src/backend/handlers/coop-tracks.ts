/*
 * Starts, lists, compares, merges and closes the tracks of a session. Each call first has
 * sessionAccess check the caller, and reaches coopTracks only if that doesn't throw. Merging and
 * closing use sessionOrThrow, the others sessionFor with the call's name.
 */
import { shared } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";

export const coopTrackHandlers: HandlerFamily = ({ coopTracks, sessionAccess }) => ({
  "coop.track": async ({ sessionId, task }, context) => {
    // The check also tells as whom the caller acts, and the new track is started with that.
    const { as } = await sessionAccess.sessionFor(sessionId, context, "coop.track");
    return coopTracks.start(sessionId, task, shared(as));
  },

  "coop.tracks": async ({ sessionId }, context) => {
    await sessionAccess.sessionFor(sessionId, context, "coop.tracks");
    return coopTracks.list(sessionId);
  },

  "coop.trackDiff": async ({ sessionId, trackId }, context) => {
    await sessionAccess.sessionFor(sessionId, context, "coop.trackDiff");
    return coopTracks.diff(sessionId, trackId);
  },

  "coop.mergeTrack": async ({ sessionId, trackId }, context) => {
    await sessionAccess.sessionOrThrow(sessionId, context);
    return coopTracks.merge(sessionId, trackId);
  },

  "coop.closeTrack": async ({ sessionId, trackId }, context) => {
    await sessionAccess.sessionOrThrow(sessionId, context);
    await coopTracks.close(sessionId, trackId);
    return { ok: true };
  },
});
