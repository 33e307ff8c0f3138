/*
 * Queries for a session's tracks and their diffs, with helpers that edit or refresh the cached
 * list. After an action, callers write its answer into the cache first and may then have the list
 * read again.
 */
import { useQuery } from "@tanstack/react-query";
import type { CoopTrack } from "@velmora/protocol/coop";
import { queryClient } from "../../client/query-client.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { coopTracksKey } from "../../conversation/coop/coop-queries.ts";

export function useCoopTracks(sessionId: string) {
  return useQuery({
    queryKey: coopTracksKey(sessionId),
    queryFn: () => rpcClient.call("coop.tracks", { sessionId }),
    retry: false,
  });
}

/**
 * The key begins with the key of the list, so whatever invalidates the list by that prefix reaches
 * the diffs too.
 */
export function useTrackDiff(sessionId: string, trackId: string) {
  return useQuery({
    queryKey: [...coopTracksKey(sessionId), "diff", trackId],
    queryFn: () => rpcClient.call("coop.trackDiff", { sessionId, trackId }),
    retry: false,
  });
}

/** Shows what a call has answered before the list is read again. */
export function changeTracks(
  sessionId: string,
  change: (tracks: readonly CoopTrack[]) => CoopTrack[],
): void {
  // An empty list stands in when nothing is cached, so `change` can count on an array.
  queryClient.setQueryData<CoopTrack[]>(coopTracksKey(sessionId), (tracks = []) => change(tracks));
}

/**
 * Keeps the order of the list; a track whose id isn't in it is not added.
 */
export const replaceTrack = (sessionId: string, track: CoopTrack) =>
  changeTracks(sessionId, (tracks) => tracks.map((one) => (one.id === track.id ? track : one)));

/**
 * Matches by prefix, so the track list and the session's diffs both become stale, and those on
 * screen are fetched again.
 */
export const refreshTracks = (sessionId: string) =>
  queryClient.invalidateQueries({ queryKey: coopTracksKey(sessionId) });
