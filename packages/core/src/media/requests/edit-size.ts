import type { ImageSize } from "@velmora/protocol/images";
import { imageSize } from "../../providers/images/image-header.ts";
import { freeSize, roundTo } from "../image-sizes.ts";
import type { ImageRequest } from "../media-adapter.ts";

/** Beyond this many times its own size, a model loses sight of the whole picture. */
const EDIT_MAX_SCALE = 1.5;

/** For servers that take any size: an edit is as large as its picture, as far as the model can. */
export function editSize(
  request: Pick<ImageRequest, "references" | "width" | "height" | "capabilities">,
): Partial<ImageSize> {
  const { references, width, height } = request;
  const { sizes } = request.capabilities;
  const [first] = references;
  const input = first && imageSize(first.bytes);
  if (!input?.width || !input.height || sizes.kind !== "free") {
    return { ...(width && { width }), ...(height && { height }) };
  }
  const isTooLarge = Math.max(input.width, input.height) > sizes.base * EDIT_MAX_SCALE;
  if (isTooLarge || Math.min(input.width, input.height) < sizes.min) {
    return freeSize(sizes, input.width / input.height, "medium");
  }
  const { multiple } = sizes;
  return { width: roundTo(input.width, multiple), height: roundTo(input.height, multiple) };
}
