/*
 * Draws one gallery item as a button that fills its tile. Sounds are handed to a tile of their
 * own, videos get a still frame with a play badge, and whatever is neither is drawn as an image.
 */
import type { GeneratedImage } from "@velmora/protocol/images";
import { Play } from "lucide-react";
import { blobUrl } from "../../client/blob-url.ts";
import { formatPlayTime } from "../../conversation/media/media-times.ts";
import { SoundTile } from "./sound-tile.tsx";

interface Props {
  item: GeneratedImage;
  onOpen: () => void;
}

/**
 * Positioned absolutely, so the parent must be a positioned box that sets the size.
 */
export const tileButtonClass = "absolute inset-0 rounded-md -outline-offset-2";

export function GalleryTile({ item, onOpen }: Props) {
  const { kind, blob, prompt, seconds } = item;
  if (kind === "audio") return <SoundTile item={item} onOpen={onOpen} />;
  // The slight growth on hover reacts to the whole button, which therefore needs the group class
  // in both branches below.
  const fit = "size-full object-cover transition-[scale] duration-300 group-hover:scale-102";
  if (kind !== "video") {
    return (
      <button type="button" onClick={onOpen} className={`group ${tileButtonClass}`}>
        <img src={blobUrl(blob)} alt={prompt} loading="lazy" decoding="async" className={fit} />
      </button>
    );
  }
  // The label names the button by its prompt, as the video has no alternative text. The length is
  // left out when it is undefined, but a length of 0 is still shown.
  return (
    <button
      type="button"
      aria-label={`Play video: ${prompt}`}
      onClick={onOpen}
      className={`group ${tileButtonClass}`}
    >
      {/* A moment in, so that there is a picture to see. */}
      <video src={`${blobUrl(blob)}#t=0.001`} muted preload="metadata" className={fit} />
      <span className="absolute bottom-2 left-2 flex items-center gap-1 rounded-sm bg-surface-popover px-1.5 py-0.5 text-xs tabular-nums shadow-popover">
        <Play aria-hidden size={10} fill="currentColor" />
        {seconds !== undefined && formatPlayTime(seconds)}
      </span>
    </button>
  );
}
