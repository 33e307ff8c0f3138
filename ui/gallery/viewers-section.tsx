/*
 * Opens the picture and video viewers from two buttons, over lists of sample items. Each viewer is
 * driven by an index held here, and reports moves and closing back through the setter it is given.
 */
import { Download } from "lucide-react";
import { useState } from "react";
import { Button } from "../kit/button.tsx";
import { IconButton } from "../kit/icon-button.tsx";
import { ImageViewer } from "../kit/image-viewer.tsx";
import { VideoViewer } from "../kit/video-viewer.tsx";
import { GalleryRow, GallerySection } from "./gallery-section.tsx";

/**
 * Draws a landscape as an SVG data address, so no image files are needed. The drawing stretches to
 * the given size, because its view box stays 40 by 30 and the aspect ratio is not kept. Encoding
 * is required: the bare "%" signs in the colours would otherwise break the address. Hue 150 gives
 * a sun of hue 190.
 */
const picture = (width: number, height: number, hue: number) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 40 30" preserveAspectRatio="none"><rect width="40" height="30" fill="hsl(${hue} 40% 72%)"/><circle cx="12" cy="11" r="5" fill="hsl(${hue + 40} 70% 62%)"/><path d="M0 30 14 15l9 9 6-6 11 12z" fill="hsl(${hue} 35% 38%)"/></svg>`,
  )}`;

const images = [
  { src: picture(2400, 1800, 150), alt: "Hills at noon" },
  { src: picture(600, 900, 220), alt: "Hills at night" },
  { src: picture(3000, 600, 20), alt: "A long evening" },
];
const videos = [
  { src: "no-clip.mp4", alt: "A clip", width: 1280, height: 720 },
  { src: "no-other-clip.mp4", alt: "A tall clip", width: 720, height: 1280 },
];

export function ViewersSection() {
  // Null means closed and 0 is the first picture, so test against null, not for truthiness.
  const [image, setImage] = useState<number | null>(null);
  const [video, setVideo] = useState<number | null>(null);
  const [details, setDetails] = useState(false);
  return (
    <GallerySection title="Viewers">
      <GalleryRow>
        <Button onClick={() => setImage(0)}>Pictures</Button>
        <Button onClick={() => setVideo(0)}>Clips</Button>
      </GalleryRow>
      <ImageViewer
        images={images}
        index={image}
        onIndexChange={setImage}
        actions={() => <IconButton icon={Download} label="Save" size="lg" floating />}
        details={(index) => <p>{images[index]?.alt}</p>}
        detailsOpen={details}
        onDetailsOpenChange={setDetails}
      />
      <VideoViewer videos={videos} index={video} onIndexChange={setVideo} />
    </GallerySection>
  );
}
