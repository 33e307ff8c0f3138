/*
 * Dialog with the diff of one track. The outer component turns a track or null into open or
 * closed, and the inner one loads the diff and shows it, an error or a spinner. Closing is only
 * reported through `onClose`; the parent then has to set the track to null.
 */
import type { CoopTrack } from "@velmora/protocol/coop";
import { describeError } from "../../client/describe-error.ts";
import { ReadOnlyDiff } from "../../conversation/diff/read-only-diff.tsx";
import { Dialog, DialogRoot } from "../../kit/dialog.tsx";
import { Spinner } from "../../kit/spinner.tsx";
import { useTrackDiff } from "./track-queries.ts";

export interface TrackChangesDialogProps {
  sessionId: string;
  /**
   * Null means closed.
   */
  track: CoopTrack | null;
  onClose: () => void;
}

/** What a track's agent changed so far. */
export function TrackChangesDialog({ sessionId, track, onClose }: TrackChangesDialogProps) {
  return (
    <DialogRoot open={track !== null} onOpenChange={(open) => open || onClose()}>
      {track && <TrackChanges sessionId={sessionId} track={track} />}
    </DialogRoot>
  );
}

/**
 * Rendered only when there is a track, so no diff is asked for while the dialog has nothing to
 * show.
 */
function TrackChanges({ sessionId, track }: { sessionId: string; track: CoopTrack }) {
  // The diff is checked before the error, so a reload that fails leaves an earlier diff on screen.
  const { data, error } = useTrackDiff(sessionId, track.id);
  // Missing until the diff has loaded; the description then ends after the branch name, without ",
  // from …".
  const base = data?.base;
  return (
    <Dialog
      width={880}
      title={`Changes in “${track.title}”`}
      description={`On the branch ${track.branch}${base ? `, from ${base}` : ""}.`}
    >
      <div className="flex max-h-[min(640px,calc(100dvh-220px))] flex-col overflow-y-auto">
        {data ? (
          <ReadOnlyDiff diff={data.diff} truncated={data.truncated} />
        ) : error ? (
          <p role="alert" className="whitespace-pre-line text-danger-text">
            {describeError(error).message}
          </p>
        ) : (
          <Spinner size="md" label="Loading changes" className="m-auto my-10" />
        )}
      </div>
    </Dialog>
  );
}
