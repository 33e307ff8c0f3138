/*
 * Lays a drawing of the mask over its picture. The overlay comes from a query keyed by the mask's
 * blob, so thumbnails with the same mask share it; until it is there, or if it fails, the picture
 * stands alone.
 */
import { useQuery } from "@tanstack/react-query";
import { blobUrl } from "../../../client/blob-url.ts";
import { maskOverlayDataUrl } from "./mask-overlay.ts";

export interface MarkedAreaThumbnailProps {
  image: { readonly blob: string };
  mask: { readonly blob: string };
}

/** A picture with the part of it that is to change. */
export function MarkedAreaThumbnail({ image, mask }: MarkedAreaThumbnailProps) {
  const { data: overlay } = useQuery({
    queryKey: ["maskOverlay", mask.blob],
    queryFn: () => maskOverlayDataUrl(mask.blob),
    retry: false,
  });
  // Both images are cropped by the same rule, which keeps the marks over the right place.
  const fit = "max-h-40 w-full object-cover";
  return (
    <span className="relative block max-w-60 overflow-hidden rounded-lg">
      <img
        src={blobUrl(image.blob)}
        alt="The image, with the area to change marked"
        loading="lazy"
        className={fit}
      />
      {overlay && <img src={overlay} alt="" className={`${fit} absolute inset-0 h-full`} />}
    </span>
  );
}
