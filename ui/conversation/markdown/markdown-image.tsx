import type { ComponentProps } from "react";
import { blobUrl } from "../../client/blob-url.ts";
import { ImageThumbnail } from "../steps/image-thumbnail.tsx";
import { imagePlaceholderPrefix } from "./image-refs.ts";
import { useImageRefs } from "./image-refs-provider.tsx";
import { MarkdownLink } from "./markdown-link.tsx";

/**
 * A picture of an answer. Those from the web are links: the page may not load them, since their
 * addresses could carry off what the conversation says.
 */
export function MarkdownImage({ src, alt }: ComponentProps<"img">) {
  const images = useImageRefs();
  if (typeof src !== "string" || !src) return null;
  if (src.startsWith(imagePlaceholderPrefix)) {
    const image = images.get(src.slice(imagePlaceholderPrefix.length));
    return image ? <ImageThumbnail group={[{ src: blobUrl(image.blob), alt }]} /> : null;
  }
  if (/^https?:/i.test(src)) return <MarkdownLink href={src}>{alt || src}</MarkdownLink>;
  return <ImageThumbnail group={[{ src, alt }]} />;
}
