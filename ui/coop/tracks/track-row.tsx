/*
 * One track in the list, with its owner, its state and the actions open to this person. Merge and
 * close both go through `run`, which marks the action as running, writes the resulting track into
 * the shared cache and then has the list read again. Errors about the track itself stay in the
 * row, while others go to the session's common report.
 */
import type { CoopTrack } from "@velmora/protocol/coop";
import { GitMerge } from "lucide-react";
import { useState } from "react";
import { describeError, errorCode } from "../../client/describe-error.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import type { CoopView } from "../../conversation/coop/coop-view.ts";
import { reportCoopError } from "../../conversation/coop/report-coop-error.ts";
import { Avatar } from "../../kit/avatar.tsx";
import { Button } from "../../kit/button.tsx";
import { classNames } from "../../kit/class-names.ts";
import { refreshTracks, replaceTrack } from "./track-queries.ts";

/**
 * The Record type demands a label for each status, so a status added to the protocol fails the
 * type check until it has one here.
 */
const trackStateLabels: Readonly<Record<CoopTrack["status"], string>> = {
  working: "Working…",
  done: "Ready to merge",
  merged: "Merged",
  closed: "Closed",
};

export interface TrackRowProps {
  sessionId: string;
  track: CoopTrack;
  coop: CoopView;
  /** Shows what it changed. */
  onView: () => void;
}

export function TrackRow({ sessionId, track, coop, onView }: TrackRowProps) {
  // Names the action under way, so that its button shows loading while the other one is disabled.
  const [running, setRunning] = useState<"merge" | "close" | null>(null);
  const [error, setError] = useState<string | null>(null);
  const { id: trackId, title, status } = track;
  const owner = coop.person(track.participantId);
  // Merged and closed tracks are settled: their title is dimmed and they offer neither Merge nor
  // Close. For a host, "working" gives a disabled Merge and a usable Close, "done" makes both
  // usable, and "merged" leaves only View changes.
  const isLive = status === "working" || status === "done";

  // Takes the call as a function so that the running mark is set and the old error cleared before
  // it starts. Failures are handled inside, so the click handlers needn't catch anything.
  const run = async (name: "merge" | "close", call: () => Promise<CoopTrack>) => {
    setRunning(name);
    setError(null);
    try {
      // Shows the outcome at once, without waiting for the list to be read again.
      replaceTrack(sessionId, await call());
    } catch (failure) {
      const code = errorCode(failure);
      // These codes carry a message that belongs to this track, so it is shown under its buttons.
      if (code === "track_failed" || code === "invalid_request")
        setError(describeError(failure).message);
      else reportCoopError(sessionId, failure);
    }
    setRunning(null);
    // Runs after a failure too, since the track may have changed on the server in the meantime.
    // Nothing waits for it, so the buttons are usable again before the list arrives.
    void refreshTracks(sessionId);
  };
  // The server answers with the track as it is after the merge, which `run` puts in the list.
  const merge = () => rpcClient.call("coop.mergeTrack", { sessionId, trackId });
  // The answer to closing isn't used; the closed track is made from the one at hand, so that `run`
  // gets a track from both actions.
  const close = async () => {
    await rpcClient.call("coop.closeTrack", { sessionId, trackId });
    // `as const` keeps "closed" a literal type; as a plain string it wouldn't fit the status of a
    // CoopTrack.
    return { ...track, status: "closed" } as const;
  };

  return (
    <li aria-label={title} className="flex gap-2.5">
      <Avatar name={owner.name} avatar={owner.avatar} />
      <div className="min-w-0 flex-1">
        <p className={classNames("line-clamp-2 wrap-anywhere", !isLive && "text-secondary")}>
          {title}
        </p>
        <p className="text-muted text-sm">
          {owner.me ? "You" : owner.name} · {trackStateLabels[status]}
        </p>
        {status !== "closed" && (
          <div className="mt-1 -ml-2 flex flex-wrap gap-1">
            <Button variant="ghost" size="xs" onClick={onView}>
              View changes
            </Button>
            {coop.isHost && isLive && (
              <>
                <Button
                  variant="ghost"
                  size="xs"
                  leadingIcon={GitMerge}
                  disabled={status !== "done" || running === "close"}
                  loading={running === "merge"}
                  onClick={() => run("merge", merge)}
                >
                  Merge
                </Button>
                <Button
                  variant="ghost"
                  size="xs"
                  className="text-danger-text"
                  disabled={running === "merge"}
                  loading={running === "close"}
                  onClick={() => run("close", close)}
                >
                  Close
                </Button>
              </>
            )}
          </div>
        )}
        {error && (
          <p
            role="alert"
            className="mt-1 whitespace-pre-line text-danger-text text-sm wrap-anywhere"
          >
            {error}
          </p>
        )}
      </div>
    </li>
  );
}
