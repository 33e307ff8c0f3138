import type { KeyboardEvent } from "react";
import { classNames } from "./class-names.ts";
import { isCommandKey } from "./is-command-key.ts";
import { useShownEntry } from "./use-shown-entry.ts";
import { ViewerFrame, type ViewerProps } from "./viewer-frame.tsx";
import { ViewerPaging } from "./viewer-paging.tsx";

interface VideoEntry {
  src: string;
  alt?: string;
  /** In pixels, where it is known; so is the height. */
  width?: number;
  height?: number;
}

export interface VideoViewerProps extends ViewerProps {
  videos: readonly VideoEntry[];
}

/** As large as the stage allows, without a jump when the clip's own size arrives. */
const fitted = ({ width, height }: VideoEntry) =>
  width && height
    ? {
        aspectRatio: `${width} / ${height}`,
        width: `min(100cqw, 100cqh * ${width / height})`,
      }
    : undefined;

/** Clips over the whole window; they play by themselves, without sound at first. */
export function VideoViewer({
  videos,
  index,
  onIndexChange,
  details,
  detailsOpen = false,
  ...frame
}: VideoViewerProps) {
  const shown = useShownEntry(index, videos.length);
  const video = videos[shown];
  const hasPanel = Boolean(details) && detailsOpen;
  const close = () => onIndexChange(null);
  const go = (next: number) => {
    if (next >= 0 && next < videos.length) onIndexChange(next);
  };

  const page = (event: KeyboardEvent) => {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    // The player's own controls keep their keys.
    if (!step || event.target instanceof HTMLVideoElement || !isCommandKey(event)) return;
    event.preventDefault();
    go(shown + step);
  };

  return (
    <ViewerFrame
      {...frame}
      label="Video"
      open={index !== null && videos.length > 0}
      onClose={close}
      shown={shown}
      details={details}
      detailsOpen={detailsOpen}
      detailsClassName="narrow:max-h-[45dvh]"
      onKeyDown={page}
    >
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: Escape does the same */}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the Close button does the same */}
      <div
        onClick={(event) => event.target === event.currentTarget && close()}
        className={classNames(
          "absolute inset-0 p-16 narrow:px-4 narrow:pt-16 narrow:pb-4",
          hasPanel && "pr-88 pl-4 narrow:px-4 narrow:pb-[46dvh]",
        )}
      >
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: Escape does the same */}
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the Close button does the same */}
        <div
          onClick={(event) => event.target === event.currentTarget && close()}
          className="@container-[size] grid size-full place-items-center"
        >
          {video && (
            <video
              key={video.src}
              src={video.src}
              aria-label={video.alt}
              controls
              muted
              loop
              autoPlay
              playsInline
              preload="metadata"
              style={fitted(video)}
              className="max-h-full max-w-full rounded-md bg-[black]"
            />
          )}
        </div>
      </div>
      <ViewerPaging
        noun="video"
        shown={shown}
        count={videos.length}
        detailsOpen={hasPanel}
        onGo={go}
      />
    </ViewerFrame>
  );
}
