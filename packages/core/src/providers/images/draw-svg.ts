import sharp from "sharp";
import type { Raster } from "./image-raster.ts";

/** A picture of our own, never one that came from somewhere: it may load what it names. */
export async function drawSvg(svg: string): Promise<Raster> {
  const image = sharp(Buffer.from(svg)).ensureAlpha().raw();
  const { data, info } = await image.toBuffer({ resolveWithObject: true });
  return { width: info.width, height: info.height, data };
}
