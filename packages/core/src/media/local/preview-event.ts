import { sniffMime } from "../../providers/images/image-header.ts";
import type { ImageEvent } from "../media-adapter.ts";

/**
 * Undefined for a picture of an unknown type.
 * @param picture in base64, perhaps as a data URL
 * @param declared the type that the server names
 */
export function previewEvent(picture: string, declared?: string): ImageEvent | undefined {
  const data = withoutPrefix(picture);
  // So much holds the beginning of every type.
  const mime = sniffMime(Buffer.from(data.slice(0, 32), "base64")) ?? declared;
  return mime ? { type: "preview", mime, data } : undefined;
}

export const withoutPrefix = (picture: string) =>
  picture.startsWith("data:") ? picture.slice(picture.indexOf(",") + 1) : picture;
