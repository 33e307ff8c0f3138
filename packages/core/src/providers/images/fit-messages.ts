/*
 * Collects in one map what each image part is replaced by, and applies it at the end. The passes
 * run in a fixed order: images refused before, those above the count, each remaining one against
 * the limits of side and bytes, then the total. Images dropped by the first pass take no place in
 * the count. A reduced copy goes into the overlay, and the message then names the copy's hash
 * instead of the stored file's.
 */
import type { ImagePart, Message, TextPart } from "@velmora/protocol/messages";
import type { AdapterDeps } from "../model-adapter.ts";
import type { BlobOverlay } from "./blob-overlay.ts";
import { fitImageCached } from "./fit-image.ts";
import type { ImagePolicy } from "./image-policies.ts";
import { imageNote, imagesOf, replaceImages } from "./message-images.ts";
import { isReadable } from "./readable-image.ts";

/**
 * Also used when a refused request is repeated, so an image left out reads the same then and in
 * later requests.
 */
export const REFUSED_NOTE = imageNote("An image is left out: the provider could not take it");

/**
 * The key is the part itself, not its file name, so the same file sent twice can stay in one place
 * and go from another.
 */
type Replacements = Map<ImagePart, readonly (ImagePart | TextPart)[]>;

/**
 * The messages with images that the provider takes. What doesn't fit becomes a note, so that the
 * model knows of it. With nothing to change it is the very same list.
 * @param rejected the images that the provider refused before
 */
export async function fitMessages(
  messages: readonly Message[],
  policy: ImagePolicy,
  readBlob: AdapterDeps["readBlob"],
  overlay: BlobOverlay,
  rejected: ReadonlySet<string>,
): Promise<readonly Message[]> {
  const replacements: Replacements = new Map();
  const images = imagesOf(messages);
  for (const image of images) {
    if (rejected.has(image.blob)) replacements.set(image, [REFUSED_NOTE]);
  }
  let kept = images.filter((image) => !replacements.has(image));
  // Without a limit the count is the number at hand, which gives no surplus, and the total is
  // never exceeded.
  const { maxCount = kept.length, totalBytes = Number.POSITIVE_INFINITY } = policy;
  const surplus = Math.max(0, kept.length - maxCount);
  const surplusNote = imageNote(
    `An earlier image is left out: a request can hold at most ${maxCount} images`,
  );
  // The oldest go first: of 10 images with room for 8, the first two become notes.
  for (const image of kept.slice(0, surplus)) replacements.set(image, [surplusNote]);
  kept = kept.slice(surplus);

  // The surplus must be gone by now, since the number that remains can lower the side allowed for
  // each.
  const maxSide = longestSide(policy, kept.length);
  const sizes = new Map<ImagePart, number>();
  for (const image of kept) {
    const bytes = await readBlob(image.blob).catch(() => undefined);
    if (!bytes) {
      // An exception would end this turn and every later one of the conversation.
      replacements.set(image, [imageNote("An image is left out: its file is missing")]);
      continue;
    }
    // An image within the limits is never decoded by the fitting, so a broken file with a good
    // header would get through without this.
    if (!(await isReadable(image.blob, bytes))) {
      replacements.set(image, [imageNote("An image is left out: it can't be read")]);
      continue;
    }
    const { maxBytes, withoutWebp } = policy;
    const limits = [maxSide, maxBytes, withoutWebp] as const;
    const result = await fitImageCached(image.blob, bytes, image.mime, ...limits);
    if (!result.ok) {
      replacements.set(image, [imageNote(`An image ${result.reason}, so it is left out`)]);
      continue;
    }
    const { mime, width, height, changed, reduced } = result.image;
    sizes.set(image, result.image.bytes.length);
    if (changed) {
      const blob = overlay.add(result.image.bytes);
      const note = `This image was reduced to ${width}×${height} pixels to fit what the provider takes`;
      // The provider may have refused the reduced copy, which is all that it ever saw.
      const isRefused = rejected.has(blob);
      replacements.set(
        image,
        isRefused
          ? [REFUSED_NOTE]
          : [{ type: "image", mime, blob }, ...(reduced ? [imageNote(note)] : [])],
      );
    } else if (mime !== image.mime) {
      // The file stays the same; only its declared type was wrong.
      replacements.set(image, [{ ...image, mime }]);
    }
  }

  let total = 0;
  // Counts from the newest back. With 24 MB and images of 4 MB the sixth just fits and the seventh
  // makes 28. An image left out still counts, so all older ones go too. The note replaces a
  // reduced copy set above.
  for (const [image, size] of [...sizes].reverse()) {
    total += size;
    if (total > totalBytes) replacements.set(image, [TOTAL_NOTE]);
  }
  return replaceImages(messages, replacements);
}

const TOTAL_NOTE = imageNote(
  "An earlier image is left out to keep the request within the provider's size limit",
);

/**
 * With `many` at 2000 above 20 and a `maxSide` of 8000, 20 images may have 8000 and 21 only 2000.
 * A smaller `maxSide` still holds.
 */
function longestSide({ maxSide, many }: ImagePolicy, count: number): number | undefined {
  if (!many || count <= many.above) return maxSide;
  return Math.min(many.side, maxSide ?? many.side);
}
