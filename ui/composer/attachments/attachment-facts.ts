import type { ComposerAttachment } from "../../client/attachment-store.ts";
import { formatBytes } from "../../client/format-bytes.ts";

/** The type on a file's tile: its extension, or what its media type says. */
export function attachmentType({ name, mime }: Pick<ComposerAttachment, "name" | "mime">): string {
  const extension = /\.([a-z0-9]{1,5})$/i.exec(name)?.[1];
  return (extension ?? (mime.split("/")[1] || "file")).toUpperCase();
}

export function attachmentMeasure({ lines, size }: ComposerAttachment): string {
  if (lines === undefined) return formatBytes(size);
  return lines === 1 ? "1 line" : `${lines} lines`;
}
