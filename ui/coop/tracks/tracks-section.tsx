/*
 * The part of the coop panel that lists tracks, starts new ones and opens their changes. The list
 * comes from the query cache, which the form and the rows write to, so their results show here
 * without being passed up. Local state holds only whether the form is open and which track is
 * being viewed.
 */
import type { CoopTrack } from "@velmora/protocol/coop";
import { Plus } from "lucide-react";
import { useState } from "react";
import type { CoopView } from "../../conversation/coop/coop-view.ts";
import { Button } from "../../kit/button.tsx";
import { CoopSection } from "../coop-headings.tsx";
import { NewTrackForm } from "./new-track-form.tsx";
import { TrackChangesDialog } from "./track-changes-dialog.tsx";
import { useCoopTracks } from "./track-queries.ts";
import { TrackRow } from "./track-row.tsx";

/** Tasks that agents work on beside the conversation, each on a copy of the folder. */
export function TracksSection({ sessionId, coop }: { sessionId: string; coop: CoopView }) {
  // Empty until the first answer arrives, so the explanation of what a track is shows until then.
  const { data: tracks = [] } = useCoopTracks(sessionId);
  const [writing, setWriting] = useState(false);
  // Holds the track as it was when View changes was clicked. The title and branch in the dialog
  // come from that copy, not from later versions of the list. Null closes the dialog.
  const [viewed, setViewed] = useState<CoopTrack | null>(null);
  // Decides only whether the start button is offered. An open form is checked first, so it stays
  // when the role changes or the session ends.
  const mayStart = coop.role !== "viewer" && !coop.ended;
  return (
    <CoopSection label="Tracks">
      {!tracks.length && !writing && (
        <p className="text-muted text-sm">
          A track gives a task to an agent that works on its own copy of the folder while you go on
          here.
        </p>
      )}
      {tracks.length > 0 && (
        <ul className="flex flex-col gap-2.5">
          {tracks.map((track) => (
            <TrackRow
              key={track.id}
              sessionId={sessionId}
              track={track}
              coop={coop}
              onView={() => setViewed(track)}
            />
          ))}
        </ul>
      )}
      {writing ? (
        <NewTrackForm sessionId={sessionId} onDone={() => setWriting(false)} />
      ) : (
        mayStart && (
          <Button
            variant="ghost"
            leadingIcon={Plus}
            onClick={() => setWriting(true)}
            className="-ml-3 self-start"
          >
            Start a track…
          </Button>
        )
      )}
      <TrackChangesDialog sessionId={sessionId} track={viewed} onClose={() => setViewed(null)} />
    </CoopSection>
  );
}
