/*
 * Lays out a call's input as indented JSON, then the text of its answer, then its pictures. The
 * pictures are gathered into one list first, because each thumbnail is handed the whole group
 * together with its own place in it.
 */
import type { ToolCallPart, ToolResultPart } from "@velmora/protocol/messages";
import { blobUrl } from "../../client/blob-url.ts";
import { classNames } from "../../kit/class-names.ts";
import { ImageThumbnail } from "./image-thumbnail.tsx";
import { rawBlockClass } from "./raw-block-class.ts";
import { toolResultPlainText } from "./tool-call-input.ts";

interface Props {
  readonly call: ToolCallPart;
  readonly result: ToolResultPart | undefined;
}

/** What a tool was given and what it answered, as they are. */
export function RawStepDetails({ call, result }: Props) {
  const text = toolResultPlainText(result);
  // A missing result counts as empty content, so a call without an answer shows no pictures. Parts
  // of other types are left out here.
  const images = (result?.content ?? [])
    .filter((part) => part.type === "image")
    .map(({ blob }) => ({ src: blobUrl(blob), alt: "Tool result" }));
  return (
    <div className="flex flex-col gap-2">
      <pre className={rawBlockClass}>{JSON.stringify(call.input, null, 2)}</pre>
      {text && (
        <pre className={classNames(rawBlockClass, result?.isError && "text-danger-text")}>
          {text}
        </pre>
      )}
      {images.length > 0 && (
        <div className="flex flex-wrap gap-2">
          {images.map(({ src }, index) => (
            <ImageThumbnail key={src} group={images} index={index} className="max-h-48 max-w-64" />
          ))}
        </div>
      )}
    </div>
  );
}
