import { useState } from "react";
import { ImageViewer } from "../../kit/image-viewer.tsx";
import { ToolImageThumb } from "./tool-image-thumb.tsx";
import type { ToolImage } from "./tool-images.ts";

export const MAX_STEP_IMAGES = 3;

/** The newest pictures that the tools looked at; all of them open in the viewer. */
export function ToolImagesStrip({ images }: { images: readonly ToolImage[] }) {
  const [shown, setShown] = useState<number | null>(null);
  if (images.length === 0) return null;
  const hidden = Math.max(0, images.length - MAX_STEP_IMAGES);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for the fields of a form
    <div role="group" aria-label="Images looked at" className="flex shrink-0 items-center gap-1">
      {hidden > 0 && <span className="text-sm text-muted tabular-nums">+{hidden}</span>}
      {images.slice(hidden).map((image, offset) => (
        <ToolImageThumb
          key={image.key}
          image={image}
          position={hidden + offset + 1}
          total={images.length}
          onOpen={() => setShown(hidden + offset)}
        />
      ))}
      <ImageViewer images={images} index={shown} onIndexChange={setShown} />
    </div>
  );
}
