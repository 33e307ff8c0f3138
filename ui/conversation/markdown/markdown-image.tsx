import type { ComponentProps } from "react";
import { blobUrl } from "../../client/blob-url.ts";
import { ImageThumbnail } from "../steps/image-thumbnail.tsx";
import { imagePlaceholderPrefix } from "./image-refs.ts";
import { useImageRefs } from "./image-refs-provider.tsx";

/** A picture of an answer: one of the conversation's own, or one from the web. */
export function MarkdownImage({ src, alt }: ComponentProps<"img">) {
  const images = useImageRefs();
  if (typeof src !== "string" || !src) return null;
  if (!src.startsWith(imagePlaceholderPrefix)) return <ImageThumbnail group={[{ src, alt }]} />;
  const image = images.get(src.slice(imagePlaceholderPrefix.length));
  return image ? <ImageThumbnail group={[{ src: blobUrl(image.blob), alt }]} /> : null;
}
