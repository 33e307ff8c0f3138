/** What an image's first bytes tell, without decoding it. */
export interface ImageDimensions {
  readonly width: number;
  readonly height: number;
}

/** Larger images are never decoded: they would take gigabytes of memory. */
export const MAX_PIXELS = 100_000_000;

export type ImageMime = "image/png" | "image/jpeg" | "image/gif" | "image/webp";

/**
 * Goes by the signature alone; undefined leaves the caller to rely on the declared type.
 */
export function sniffMime(bytes: Uint8Array): ImageMime | undefined {
  if (bytes.length >= 8 && hasBytes(bytes, 0, "\x89PNG")) return "image/png";
  if (hasBytes(bytes, 0, "\xff\xd8\xff")) return "image/jpeg";
  if (bytes.length >= 6 && hasBytes(bytes, 0, "GIF8")) return "image/gif";
  if (hasBytes(bytes, 0, "RIFF") && hasBytes(bytes, 8, "WEBP")) return "image/webp";
  return undefined;
}

export function imageSize(bytes: Uint8Array): ImageDimensions | undefined {
  // The offset matters: the bytes may be a window into a larger buffer.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  // Each length check covers the last byte read: here the height, four bytes from 20.
  if (bytes.length >= 24 && hasBytes(bytes, 0, "\x89PNG")) {
    return { width: view.getUint32(16), height: view.getUint32(20) };
  }
  if (bytes.length >= 10 && hasBytes(bytes, 0, "GIF8")) {
    // GIF and WebP store numbers with the low byte first, PNG and JPEG with the high byte first.
    return { width: view.getUint16(6, true), height: view.getUint16(8, true) };
  }
  if (bytes.length >= 30 && hasBytes(bytes, 0, "RIFF") && hasBytes(bytes, 8, "WEBP")) {
    return webpSize(bytes, view);
  }
  return hasBytes(bytes, 0, "\xff\xd8") ? jpegSize(view) : undefined;
}

function webpSize(bytes: Uint8Array, view: DataView): ImageDimensions | undefined {
  if (hasBytes(bytes, 12, "VP8 ")) {
    // The side takes 14 bits; the two above them are a scaling hint.
    return { width: view.getUint16(26, true) & 0x3fff, height: view.getUint16(28, true) & 0x3fff };
  }
  if (hasBytes(bytes, 12, "VP8L")) {
    // Both sides are stored less one, in 14 bits each: 301×7 is 300 + (6 << 14) = 98,604. The mask
    // also removes the sign bits that `>>` can bring in.
    const bits = view.getUint32(21, true);
    return { width: 1 + (bits & 0x3fff), height: 1 + ((bits >> 14) & 0x3fff) };
  }
  if (hasBytes(bytes, 12, "VP8X")) {
    // There is no 24-bit read, so the third byte is put above the lower two.
    const uint24 = (at: number) => view.getUint16(at, true) | (view.getUint8(at + 2) << 16);
    return { width: 1 + uint24(24), height: 1 + uint24(27) };
  }
  return undefined;
}

/** Walks the markers to the frame's header. */
function jpegSize(view: DataView): ImageDimensions | undefined {
  // Skips the two bytes of the start marker.
  let at = 2;
  while (at + 10 <= view.byteLength) {
    if (view.getUint8(at) !== 0xff) return undefined;
    const marker = view.getUint8(at + 1);
    // The three exceptions lie within the range of frame markers but carry no size.
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    // The height comes before the width.
    if (isFrame) return { width: view.getUint16(at + 7), height: view.getUint16(at + 5) };
    const standsAlone = marker === 0x01 || (marker >= 0xd0 && marker <= 0xd8);
    // Repeated 0xff bytes are padding, so one step finds the real marker. A segment's length
    // counts its own two bytes but not the marker's: at 2 with length 16, the next starts at 20.
    if (marker === 0xff) at += 1;
    else if (standsAlone) at += 2;
    else at += 2 + view.getUint16(at + 2);
  }
  return undefined;
}

/** Each character stands for one byte. */
function hasBytes(bytes: Uint8Array, at: number, text: string): boolean {
  // Past the end a byte is undefined and equals no character code, so short input simply doesn't
  // match.
  for (let i = 0; i < text.length; i += 1) {
    if (bytes[at + i] !== text.charCodeAt(i)) return false;
  }
  return true;
}
