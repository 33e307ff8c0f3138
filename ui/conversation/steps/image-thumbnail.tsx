import { useState } from "react";
import { classNames } from "../../kit/class-names.ts";
import { ImageViewer, type ImageViewerProps } from "../../kit/image-viewer.tsx";

interface Props {
  readonly group: ImageViewerProps["images"];
  readonly index?: number;
  readonly className?: string;
}

/** A picture that opens large, with those that it belongs to. */
export function ImageThumbnail({ group, index = 0, className }: Props) {
  const [shown, setShown] = useState<number | null>(null);
  // A transcript may hold hundreds of pictures, and most are never opened.
  const [wasOpened, setWasOpened] = useState(false);
  const image = group[index];
  if (!image) return null;
  return (
    <>
      <button
        type="button"
        aria-label={image.alt ? undefined : "Open image"}
        className={classNames(
          "inline-block max-w-full cursor-zoom-in overflow-hidden rounded-lg align-top",
          className,
        )}
        onClick={() => {
          setWasOpened(true);
          setShown(index);
        }}
      >
        <img src={image.src} alt={image.alt ?? ""} loading="lazy" className="max-h-96 max-w-full" />
      </button>
      {wasOpened && <ImageViewer images={group} index={shown} onIndexChange={setShown} />}
    </>
  );
}
