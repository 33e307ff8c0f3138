/**
 * Pages that run apart from the app can't load its stored files, so the pictures that they refer to are
 * written into them as `data:` addresses: fetched one by one, shrunk, and kept for the next rendering.
 */
import {
  type ConversationImage,
  type ConversationImages,
  IMAGE_REF_PATTERN,
  imageRefIds,
} from "./image-refs.ts";

export const MAX_INLINE_IMAGES = 12;
export const largestDataUrl = 2_000_000;
const mostPlaced = 8_000_000;
const IMAGE_DATA_CACHE_SIZE = 48;

/** By blob; null for one that couldn't be loaded. */
const imageDataCache = new Map<string, string | null>();

const placeholder = (words: string) =>
  `data:image/svg+xml;utf8,${encodeURIComponent(
    '<svg xmlns="http://www.w3.org/2000/svg" width="320" height="200">' +
      '<rect width="100%" height="100%" fill="rgba(128,128,128,0.15)"/>' +
      '<text x="50%" y="50%" text-anchor="middle" dominant-baseline="middle" fill="gray" ' +
      `font-family="sans-serif" font-size="14">${words}</text></svg>`,
  )}`;

export const IMAGE_PLACEHOLDERS = {
  unknown: placeholder("Image not available"),
  tooLarge: placeholder("Image too large to show here"),
} as const;

/** One transparent pixel, until the picture is there. */
export const PENDING_IMAGE =
  "data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7";

/** The text with its pictures in it; `pending` while some are still to be fetched. */
export function inlineImageRefs(
  text: string,
  images: ConversationImages,
): { content: string; pending: boolean } {
  const shown = new Set(imageRefIds(text).slice(0, MAX_INLINE_IMAGES));
  let placed = 0;
  let pending = false;
  const content = text.replace(IMAGE_REF_PATTERN, (_, id: string) => {
    if (!shown.has(id)) return IMAGE_PLACEHOLDERS.tooLarge;
    const image = images.get(id);
    const data = image ? imageDataCache.get(image.blob) : null;
    if (data === undefined) {
      pending = true;
      return PENDING_IMAGE;
    }
    if (data === null) return IMAGE_PLACEHOLDERS.unknown;
    if (data.length > largestDataUrl || placed + data.length > mostPlaced)
      return IMAGE_PLACEHOLDERS.tooLarge;
    placed += data.length;
    return data;
  });
  return { content, pending };
}

export const imageRefsToFetch = (text: string, images: ConversationImages): ConversationImage[] =>
  imageRefIds(text)
    .slice(0, MAX_INLINE_IMAGES)
    .flatMap((id) => images.get(id) ?? [])
    .filter(({ blob }) => !imageDataCache.has(blob));

export async function fetchImageRefs(
  images: readonly ConversationImage[],
  load: (image: ConversationImage) => Promise<string | null>,
): Promise<void> {
  for (const image of images) {
    if (imageDataCache.has(image.blob)) continue;
    // A picture that can't be loaded gets its placeholder, and isn't asked for again.
    const data = await load(image).catch(() => null);
    imageDataCache.set(image.blob, data);
    const [oldest] = imageDataCache.keys();
    if (imageDataCache.size > IMAGE_DATA_CACHE_SIZE && oldest) imageDataCache.delete(oldest);
  }
}
