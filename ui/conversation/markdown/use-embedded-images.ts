import { useEffect, useMemo, useState } from "react";
import { blobUrl } from "../../client/blob-url.ts";
import { imageDataUrl } from "./image-data-url.ts";
import type { ConversationImages } from "./image-refs.ts";
import { fetchImageRefs, imageRefsToFetch, inlineImageRefs } from "./inline-image-refs.ts";

/** A page's text with the conversation's pictures in it; `pending` while some are still loaded. */
export function useEmbeddedImages(html: string, images: ConversationImages) {
  const [loaded, setLoaded] = useState(0);
  useEffect(() => {
    const missing = imageRefsToFetch(html, images);
    if (!missing.length) return;
    let isCurrent = true;
    void fetchImageRefs(missing, (image) => imageDataUrl(image, blobUrl)).then(() => {
      if (isCurrent) setLoaded((count) => count + 1);
    });
    return () => {
      isCurrent = false;
    };
  }, [html, images]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was loaded stands in a cache
  return useMemo(() => inlineImageRefs(html, images), [html, images, loaded]);
}
