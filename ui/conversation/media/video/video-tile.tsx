/*
 * Plays one generated video over the whole of its positioned parent, and tells the parent its size
 * and length once the browser has read the metadata. A load error replaces the player with a
 * notice for as long as the tile stays mounted.
 */
import type { GeneratedImageMeta } from "@velmora/protocol/images";
import { VideoOff } from "lucide-react";
import { useState } from "react";
import { blobUrl } from "../../../client/blob-url.ts";
import { prefersReducedMotion } from "../../../client/use-reduced-motion.ts";
import { MediaMissing } from "../media-missing.tsx";
import { shortPrompt } from "../short-prompt.ts";
import type { LoadedVideo } from "./video-details.tsx";

interface Props {
  video: GeneratedImageMeta;
  arrived: boolean;
  onShape: (loaded: LoadedVideo) => void;
}

export function VideoTile({ video, arrived, onShape }: Props) {
  const [isMissing, setIsMissing] = useState(false);
  // Settled once at mount, so a later change of `arrived` or of the motion setting doesn't touch a
  // video already on the page.
  const [plays] = useState(() => arrived && !prefersReducedMotion());
  if (isMissing) return <MediaMissing icon={VideoOff} text="This video is no longer available." />;
  return (
    <video
      // A moment in, so that its first picture shows before it is played.
      src={`${blobUrl(video.blob)}#t=0.001`}
      aria-label={shortPrompt(video.prompt)}
      controls
      loop
      muted
      playsInline
      autoPlay={plays}
      preload="metadata"
      crossOrigin="anonymous"
      onLoadedMetadata={({ currentTarget }) => {
        const { videoWidth: width, videoHeight: height, duration: seconds } = currentTarget;
        // A width of 0 means there is no picture, and so no shape worth reporting.
        if (width) onShape({ width, height, seconds });
      }}
      onError={() => setIsMissing(true)}
      className="absolute inset-0 size-full bg-[black] object-contain"
    />
  );
}
