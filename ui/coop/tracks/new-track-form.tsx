/*
 * Form that gives a new track its task. Submitting calls the server, puts the track it answers
 * with into the cached list and then calls `onDone`, which Cancel calls as well. A failure leaves
 * the form open with its text, ready for another try.
 */
import { type FormEvent, useState } from "react";
import { describeError, errorCode } from "../../client/describe-error.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { reportCoopError } from "../../conversation/coop/report-coop-error.ts";
import { Button } from "../../kit/button.tsx";
import { TextArea } from "../../kit/text-area.tsx";
import { changeTracks } from "./track-queries.ts";

export function NewTrackForm({ sessionId, onDone }: { sessionId: string; onDone: () => void }) {
  const [text, setText] = useState("");
  const [starting, setStarting] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // The trimmed text is what gets sent, and a text of only spaces becomes empty, which keeps the
  // start button disabled.
  const task = text.trim();

  const start = async (event: FormEvent) => {
    event.preventDefault();
    // Drops a submit that comes while a call is under way, so that one task doesn't start two
    // tracks.
    if (!task || starting) return;
    setStarting(true);
    setError(null);
    try {
      const track = await rpcClient.call("coop.track", { sessionId, task });
      // A reload may have brought the new track into the list already, so its id is taken out
      // before it is added at the end; otherwise it would appear twice.
      changeTracks(sessionId, (tracks) => [...tracks.filter(({ id }) => id !== track.id), track]);
      onDone();
    } catch (failure) {
      const code = errorCode(failure);
      // These two codes are explained beside the text they concern; other failures go to the
      // session's common error report.
      if (code === "unsupported" || code === "invalid_request")
        setError(describeError(failure).message);
      else reportCoopError(sessionId, failure);
      // Needed only after a failure, since success has already handed over to `onDone`.
      setStarting(false);
    }
  };

  return (
    <form onSubmit={start} className="flex flex-col gap-2">
      <TextArea
        autoFocus
        rows={3}
        aria-label="The track’s task"
        placeholder="What should its agent do?"
        value={text}
        onChange={({ target }) => setText(target.value)}
      />
      {error && (
        <p role="alert" className="text-danger-text text-sm">
          {error}
        </p>
      )}
      <div className="flex justify-end gap-2">
        <Button variant="ghost" onClick={onDone}>
          Cancel
        </Button>
        <Button type="submit" variant="primary" disabled={!task} loading={starting}>
          Start track
        </Button>
      </div>
    </form>
  );
}
