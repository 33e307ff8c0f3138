/*
 * Decides from the header whether an image can go out as it is, and otherwise has a worker make a
 * copy that fits. The checks are ordered so that whatever can be settled without decoding is
 * settled first. A failure comes back as a reason for the caller to put into a note. The cached
 * variant puts a small map of promises in front of the same work.
 */
import { imageSize, MAX_PIXELS, sniffMime } from "./image-header.ts";
import { shrinkInWorker } from "./shrink-in-worker.ts";

export interface FittedImage {
  readonly bytes: Uint8Array;
  readonly mime: string;
  /** 0 when the image's size can't be read. */
  readonly width: number;
  readonly height: number;
  /**
   * The bytes are a new copy, perhaps with the same sides.
   */
  readonly changed: boolean;
  /**
   * False for a WebP that was only converted at its full size.
   */
  readonly reduced: boolean;
}

export type FitResult =
  | { readonly ok: true; readonly image: FittedImage }
  /** The reason goes on from "An image". */
  | { readonly ok: false; readonly reason: string };

export const MB = 1_048_576;

/** An image for a provider that takes none with a longer side or more bytes. It never throws. */
export async function fitImage(
  bytes: Uint8Array,
  declaredMime: string,
  maxSide: number | undefined,
  maxBytes: number,
  withoutWebp = false,
): Promise<FitResult> {
  // The bytes win over the declared type, which may be wrong.
  const mime = sniffMime(bytes) ?? declaredMime;
  const size = imageSize(bytes);
  const { width, height } = size ?? { width: 0, height: 0 };
  // An unknown size counts as 0×0 and so passes here; then only the bytes can be too many.
  const sidesFit = maxSide === undefined || Math.max(width, height) <= maxSide;
  // Such an image goes to the worker even when it is within both limits.
  const isUnknown = withoutWebp && mime === "image/webp";
  if (sidesFit && bytes.length <= maxBytes && !isUnknown) {
    return { ok: true, image: { bytes, mime, width, height, changed: false, reduced: false } };
  }
  if (!size) return refused(`is ${(bytes.length / MB).toFixed(1)} MB and can't be reduced`);
  const sides = `${width}×${height}`;
  if (mime !== "image/png" && mime !== "image/jpeg" && !isUnknown) {
    const kind = mime.replace("image/", "").toUpperCase();
    return refused(
      `(${sides} ${kind}) is too large for this provider and can't be reduced; only PNG and JPEG can be`,
    );
  }
  if (width * height > MAX_PIXELS) return refused(`(${sides}) has too many pixels to reduce`);

  const shrunk = await shrinkInWorker({ bytes, mime, maxSide, maxBytes });
  if (shrunk === "unreadable") return refused(`(${sides}) could not be read to be reduced`);
  if (shrunk === "too large") {
    return refused("could not be reduced to the size this provider takes");
  }
  const reduced = !isUnknown || Math.max(shrunk.width, shrunk.height) < Math.max(width, height);
  return { ok: true, image: { ...shrunk, changed: true, reduced } };
}

const MOST_FITTED = 16;
/** The last results, the newest at the end: a conversation sends the same images every time. */
const fitted = new Map<string, Promise<FitResult>>();

export function fitImageCached(
  sha256: string,
  ...[bytes, mime, maxSide, maxBytes, withoutWebp = false]: Parameters<typeof fitImage>
): Promise<FitResult> {
  // The limits belong to the key, as one image can fit one provider and not another.
  const key = `${sha256}|${maxSide ?? "-"}|${maxBytes}|${withoutWebp}`;
  // The promise is kept, not its outcome, so calls that overlap share one reduction.
  const result = fitted.get(key) ?? fitImage(bytes, mime, maxSide, maxBytes, withoutWebp);
  // A `Map` keeps the order of insertion: without the removal, an entry found again would keep its
  // old place and leave too early.
  fitted.delete(key);
  fitted.set(key, result);
  for (const oldest of fitted.keys()) {
    if (fitted.size <= MOST_FITTED) break;
    fitted.delete(oldest);
  }
  return result;
}

function refused(reason: string): FitResult {
  return { ok: false, reason };
}
