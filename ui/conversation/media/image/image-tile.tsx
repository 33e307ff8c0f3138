/*
 * Draws one generated picture as a button that fills its parent and opens the picture on a click.
 * Its state starts at loading and moves to loaded or missing; a picture that fails to load puts a
 * note in place of the button. Both ends call onLanded, so a caller that waits for the picture can
 * go on even if it never shows.
 */
import type { GeneratedImageMeta } from "@velmora/protocol/images";
import { ImageOff } from "lucide-react";
import { useState } from "react";
import { blobUrl } from "../../../client/blob-url.ts";
import { classNames } from "../../../kit/class-names.ts";
import { MediaMissing } from "../media-missing.tsx";
import { type MediaShape, recordedShape } from "../media-shape.ts";
import { shortPrompt } from "../short-prompt.ts";

interface Props {
  image: GeneratedImageMeta;
  /** " 2 of 3", or nothing for one alone. */
  position: string;
  arrived: boolean;
  /** With the size of a picture whose record has none. */
  onShape: (shape: MediaShape) => void;
  /** It can be seen, or never will be. */
  onLanded: () => void;
  onOpen: () => void;
}

export function ImageTile({ image, position, arrived, onShape, onLanded, onOpen }: Props) {
  const [state, setState] = useState<"loading" | "loaded" | "missing">("loading");
  // The ref and onLoad can both lead here for the same picture, so onShape and onLanded have to
  // bear a second call.
  const loaded = ({ naturalWidth: width, naturalHeight: height }: HTMLImageElement) => {
    setState("loaded");
    // A recorded size wins over the measured one, and a measured width of 0 tells no shape.
    if (!recordedShape(image) && width) onShape({ width, height });
    onLanded();
  };
  if (state === "missing")
    return <MediaMissing icon={ImageOff} text="This image is no longer available." />;
  return (
    <button
      type="button"
      aria-label={`Open image${position}: ${shortPrompt(image.prompt)}`}
      onClick={onOpen}
      className="absolute inset-0 cursor-zoom-in rounded-lg -outline-offset-2"
    >
      <img
        ref={(element) => {
          // The browser may have it already, and then tells of no loading.
          if (element?.complete && element.naturalWidth && state === "loading") loaded(element);
        }}
        src={blobUrl(image.blob)}
        alt={shortPrompt(image.prompt)}
        draggable={false}
        decoding="async"
        loading={arrived ? "eager" : "lazy"}
        onLoad={(event) => loaded(event.currentTarget)}
        onError={() => {
          // This removes the img, so the file isn't tried again while the tile stays mounted.
          setState("missing");
          onLanded();
        }}
        className={classNames(
          "size-full object-cover transition-[opacity,filter] duration-420",
          state === "loading" && ["opacity-0", arrived && "blur-xs"],
        )}
      />
    </button>
  );
}
