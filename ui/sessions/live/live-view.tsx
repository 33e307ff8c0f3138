/*
 * Shows the newest picture of what the agent sees, and only while the session is busy and a frame
 * exists. The frame comes from the session's store through a selector; its blob becomes the image
 * and its text the line below. Hiding swaps the panel for one button and leaves the task running.
 * That choice is kept per session in sessionStorage.
 */
import { EyeOff, PictureInPicture2 } from "lucide-react";
import { useState } from "react";
import { blobUrl } from "../../client/blob-url.ts";
import { desktopBridge } from "../../client/platform.ts";
import { toastError } from "../../client/toast-error.ts";
import { useSessionSelector } from "../../conversation/session-stores.ts";
import { Button } from "../../kit/button.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { ImageViewer } from "../../kit/image-viewer.tsx";
import { LiveDot } from "./live-dot.tsx";
import { liveFrameOf, liveFrameText, livePictureText } from "./live-frame.ts";

/**
 * One entry per session, so hiding the view in one leaves the others showing.
 */
const hiddenKey = (sessionId: string) => `velmora.liveView.hidden.${sessionId}`;

/** What the agent sees while it uses the person's computer or browser. */
export function LiveView({ sessionId, busy }: { sessionId: string; busy: boolean }) {
  const frame = useSessionSelector(sessionId, liveFrameOf, 150);
  const [hidden, setHidden] = useHidden(sessionId);
  // Null keeps the viewer closed. The viewer gets a single image, so 0 is the one index that opens
  // it.
  const [viewed, setViewed] = useState<number | null>(null);
  // Must stay below the hooks, since React needs the same hooks on each render, with or without a
  // frame.
  if (!busy || !frame) return null;
  if (hidden) {
    return (
      <Button size="sm" className="self-start" onClick={() => setHidden(false)}>
        Show what it sees
      </Button>
    );
  }

  // Rebuilt from the current frame on each render, so the thumbnail and an opened viewer show the
  // same picture.
  const image = { src: blobUrl(frame.blob), alt: livePictureText(frame) };
  return (
    <section aria-label="Live view" className="flex flex-col gap-2">
      <header className="flex h-7 items-center gap-2">
        <LiveDot />
        <h2 className="min-w-0 flex-1 truncate font-name">{frame.title ?? "Live"}</h2>
        {desktopBridge && (
          <IconButton
            icon={PictureInPicture2}
            label="Pop out"
            onClick={() => void desktopBridge?.openLiveView(sessionId).catch(toastError)}
          />
        )}
        <IconButton icon={EyeOff} label="Hide (the task goes on)" onClick={() => setHidden(true)} />
      </header>
      <button
        type="button"
        aria-label="Open the latest screenshot"
        onClick={() => setViewed(0)}
        className="grid place-items-center overflow-hidden rounded-md border bg-background-sunken"
      >
        <img src={image.src} alt={image.alt} className="max-h-[220px] max-w-full object-contain" />
      </button>
      <p aria-live="polite" className={frame.doing ? "text-secondary" : "text-muted"}>
        {liveFrameText(frame)}
      </p>
      <ImageViewer images={[image]} index={viewed} onIndexChange={setViewed} />
    </section>
  );
}

/** For as long as the window lives. */
function useHidden(sessionId: string) {
  const key = hiddenKey(sessionId);
  // Storage is read on mount only; after that the state leads and the function below writes both.
  const [hidden, setHidden] = useState(() => sessionStorage.getItem(key) === "1");
  const change = (next: boolean) => {
    setHidden(next);
    // A missing entry means shown, so showing the view again removes the key instead of storing a
    // second value.
    if (next) sessionStorage.setItem(key, "1");
    else sessionStorage.removeItem(key);
  };
  return [hidden, change] as const;
}
