/** Masks as each service wants them. The files that dialects are given mark changes in white. */
import { inWorker } from "../../in-worker.ts";
import { imageSize } from "../../providers/images/image-header.ts";
import type { ImageInput } from "../media-adapter.ts";
import { MaskError } from "./mask-error.ts";
import type { MaskOrder } from "./mask-work.ts";

/** A larger mask would hold everybody else up. */
const MAX_PIXELS_HERE = 250_000;
const WORKER_MS = 60_000;

/**
 * The mask that somebody drew as dialects get it: exactly as large as its picture, white where that
 * may change and black where it must stay. Fails with a `MaskError`.
 */
export async function normaliseMask(
  bytes: Uint8Array,
  image: Pick<ImageInput, "bytes">,
): Promise<ImageInput> {
  const size = imageSize(image.bytes);
  if (!size) throw new MaskError("the image it belongs to can't be measured.");
  return {
    bytes: await marked({ form: "white", bytes, size }),
    mime: "image/png",
    name: "mask.png",
  };
}

/** Black where the picture may change, white where it must stay. */
export const blackChanges = async (mask: ImageInput): Promise<ImageInput> => ({
  ...mask,
  bytes: await marked({ form: "black", bytes: mask.bytes }),
});

/** Transparent where the picture may change. */
export const transparentChanges = async (mask: ImageInput): Promise<ImageInput> => ({
  ...mask,
  bytes: await marked({ form: "transparent", bytes: mask.bytes }),
});

async function marked(order: MaskOrder): Promise<Uint8Array<ArrayBuffer>> {
  const sizes = [imageSize(order.bytes), "size" in order ? order.size : undefined];
  const pixels = sizes.map((size) => (size ? size.width * size.height : 0));
  if (Math.max(...pixels) <= MAX_PIXELS_HERE) {
    // With it comes the image library, which few backends ever need here.
    const { workOnMask } = await import("./mask-work.ts");
    return workOnMask(order);
  }
  const answer = await inWorker(new URL("./mask-worker.ts", import.meta.url), order, WORKER_MS);
  if (answer instanceof Uint8Array) return new Uint8Array(answer);
  throw new MaskError(typeof answer === "string" ? answer : "can't be read.");
}
