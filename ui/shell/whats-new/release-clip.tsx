/*
 * Shows a highlight's picture or clip in one common frame. isVideoUrl picks the element; for a
 * clip, an effect watches whether it is in view and plays or pauses it. Under reduced motion no
 * observer is made, and the video gets controls instead.
 */
import { useEffect, useRef } from "react";
import { useReducedMotion } from "../../client/use-reduced-motion.ts";
import { isVideoUrl } from "./is-video-url.ts";
import type { ReleaseMedia } from "./release-notes.ts";

const frame = "aspect-16/10 w-full rounded-lg border object-cover";

/** Plays while it is in view; people who want little motion start it themselves. */
export function ReleaseClip({ media }: { media: ReleaseMedia }) {
  const { src, poster, alt } = media;
  const isStill = useReducedMotion();
  const video = useRef<HTMLVideoElement>(null);

  useEffect(() => {
    const clip = video.current;
    // A picture leaves the ref null, so the effect ends here for it too.
    if (!clip || isStill || typeof IntersectionObserver === "undefined") return;
    // Several entries can arrive in one call; the last is the newest and decides.
    const observer = new IntersectionObserver(
      (entries) => {
        // A browser may refuse to play: then the poster stays.
        if (entries.at(-1)?.isIntersecting) clip.play().catch(() => {});
        else clip.pause();
      },
      { threshold: 0.35 },
    );
    observer.observe(clip);
    return () => observer.disconnect();
  }, [isStill]);

  // Under reduced motion the poster replaces the picture, which may be animated; without a poster
  // src is shown after all.
  if (!isVideoUrl(src))
    return <img src={(isStill && poster) || src} alt={alt} loading="lazy" className={frame} />;
  return (
    <video
      ref={video}
      src={src}
      poster={poster}
      aria-label={alt}
      muted
      loop
      playsInline
      preload="metadata"
      controls={isStill}
      className={frame}
    />
  );
}
