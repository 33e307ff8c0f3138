/*
 * Renders the live window for the session named in the URL: the newest picture, its title and a
 * line on what the agent does. The session state gives status and error, while a selector derives
 * the frame from the same session's messages. Once the session neither runs nor waits, the line
 * reads Finished and the last picture can stay.
 */
import { useParams } from "@tanstack/react-router";
import { APP } from "@velmora/protocol/app";
import { useEffect } from "react";
import { blobUrl } from "../client/blob-url.ts";
import { useSessionSelector, useSessionState } from "../conversation/session-stores.ts";
import { LoadFailure } from "./frame/load-failure.tsx";
import { LiveDot } from "./live/live-dot.tsx";
import { liveFrameOf, liveFrameText, livePictureText } from "./live/live-frame.ts";

/** What the agent sees, in a small window that stays above the others. */
export default function LivePage() {
  const { sessionId = "" } = useParams({ strict: false }) as { sessionId?: string };
  const { status, error, session } = useSessionState(sessionId);
  const frame = useSessionSelector(sessionId, liveFrameOf, 150);
  const busy = session?.status === "running" || session?.status === "waiting";
  const title = frame?.title ?? "Live view";
  // On a new title the cleanup first sets the plain app name, then the effect sets the new title.
  // On leaving the page just the cleanup runs, so the plain name remains.
  useEffect(() => {
    document.title = `${title} — ${APP.name}`;
    return () => {
      document.title = APP.name;
    };
  }, [title]);

  // Comes after the hooks, so that a failed load doesn't change their order between renders.
  if (status === "error") return <LoadFailure message={error} />;
  return (
    <>
      <header className="app-drag flex h-9 shrink-0 items-center gap-2 pr-3 pl-[78px]">
        {busy && <LiveDot />}
        <h1 className="min-w-0 flex-1 truncate font-name">{title}</h1>
        <p aria-live="polite" className="truncate text-muted text-sm">
          {busy ? liveFrameText(frame) : "Finished"}
        </p>
      </header>
      <div className="grid min-h-0 flex-1 place-items-center bg-background-sunken">
        {frame ? (
          <img
            src={blobUrl(frame.blob)}
            alt={livePictureText(frame)}
            className="size-full min-h-0 object-contain"
          />
        ) : (
          <p className="max-w-72 p-6 text-center text-balance text-muted">
            The window it works in shows here once it takes a look.
          </p>
        )}
      </div>
    </>
  );
}
