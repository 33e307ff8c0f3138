/*
 * Draws a tool call as a figure: the images among its generated results as thumbnails, with a
 * caption below from the call's input or, failing that, its name.
 */
import type { ToolCallPart, ToolResultPart } from "@velmora/protocol/messages";
import { blobUrl } from "../../client/blob-url.ts";
import { ImageThumbnail } from "../steps/image-thumbnail.tsx";

interface Props {
  call: ToolCallPart;
  result?: ToolResultPart | undefined;
}

/** What a call made, shown as simply as can be. */
export function PlainCard({ call, result }: Props) {
  const input = call.input as Record<string, unknown> | null;
  // The first string wins, even an empty one: `{ title: 3, prompt: "A cat" }` gives "A cat".
  const title = [input?.title, input?.prompt, input?.text].find((text) => typeof text === "string");
  const images = (result?.generated ?? [])
    .filter(({ mime }) => mime.startsWith("image/"))
    .map(({ blob, prompt }) => ({ src: blobUrl(blob), alt: prompt }));
  return (
    <figure className="flex flex-col gap-2">
      {images.map((image, index) => (
        <ImageThumbnail key={image.src} group={images} index={index} />
      ))}
      <figcaption className="text-muted">{String(title ?? call.name)}</figcaption>
    </figure>
  );
}
