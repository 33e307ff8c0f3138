import sharp from "sharp";
import { MAX_PIXELS } from "./image-header.ts";

/** Pixels row by row from the top left: red, green, blue and alpha, a byte each. */
export interface Raster {
  readonly width: number;
  readonly height: number;
  readonly data: Uint8Array;
}

/**
 * The pixels of a PNG or JPEG; undefined for anything else and for a broken file.
 * @param upright turns a photo as its camera was held, so that width and height may change places
 */
export async function decode(
  bytes: Uint8Array,
  mime: string,
  { upright = false, webpToo = false } = {},
): Promise<Raster | undefined> {
  const isKnown = mime === "image/png" || mime === "image/jpeg";
  if (!isKnown && !(webpToo && mime === "image/webp")) return undefined;
  try {
    const image = sharp(bytes, { limitInputPixels: MAX_PIXELS, failOn: "error" });
    const { data, info } = await (upright ? image.autoOrient() : image)
      .toColourspace("srgb")
      .ensureAlpha()
      .raw({ depth: "uchar" })
      .toBuffer({ resolveWithObject: true });
    return { width: info.width, height: info.height, data };
  } catch {
    return undefined;
  }
}

/**
 * A smaller raster, in which each pixel is the mean of those that it covers. Colours count by their
 * alpha, or transparent pixels would darken the edges around them.
 */
export function reduce(source: Raster, width: number, height: number): Raster {
  const data = new Uint8Array(width * height * 4);
  const columns = spans(source.width, width);
  const rows = spans(source.height, height);
  let out = 0;
  for (const [top, bottom] of rows) {
    for (const [left, right] of columns) {
      let red = 0;
      let green = 0;
      let blue = 0;
      let alpha = 0;
      for (let y = top; y < bottom; y += 1) {
        let at = (y * source.width + left) * 4;
        for (let x = left; x < right; x += 1, at += 4) {
          const weight = source.data[at + 3] ?? 0;
          red += (source.data[at] ?? 0) * weight;
          green += (source.data[at + 1] ?? 0) * weight;
          blue += (source.data[at + 2] ?? 0) * weight;
          alpha += weight;
        }
      }
      if (alpha > 0) {
        data[out] = Math.round(red / alpha);
        data[out + 1] = Math.round(green / alpha);
        data[out + 2] = Math.round(blue / alpha);
      }
      data[out + 3] = Math.round(alpha / ((bottom - top) * (right - left)));
      out += 4;
    }
  }
  return { width, height, data };
}

export function encodePng(raster: Raster): Promise<Uint8Array> {
  return fromRaster(raster).png().toBuffer();
}

/** JPEG has no transparency: what shows through is white. */
export function encodeJpeg(raster: Raster, quality: number): Promise<Uint8Array> {
  return fromRaster(raster).flatten({ background: "#ffffff" }).jpeg({ quality }).toBuffer();
}

function fromRaster({ width, height, data }: Raster) {
  return sharp(data, { raw: { width, height, channels: 4 } });
}

/** The source pixels that each target pixel covers along one side. */
export function spans(source: number, target: number): [start: number, end: number][] {
  const ratio = source / target;
  return Array.from({ length: target }, (_, at) => {
    const start = Math.floor(at * ratio);
    const end = Math.min(source, Math.floor((at + 1) * ratio));
    return [start, Math.max(start + 1, end)];
  });
}
