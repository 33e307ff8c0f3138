/** A picture as PNG, the one type that clipboards take everywhere. */
export async function imageAsPng(url: string): Promise<Blob> {
  const blob = await (await fetch(url)).blob();
  // A PNG goes back untouched, which saves decoding and encoding it again.
  if (blob.type === "image/png") return blob;
  const bitmap = await createImageBitmap(blob);
  const canvas = document.createElement("canvas");
  canvas.width = bitmap.width;
  canvas.height = bitmap.height;
  canvas.getContext("2d")?.drawImage(bitmap, 0, 0);
  bitmap.close();
  const png = await canvasPng(canvas);
  if (!png) throw new Error("No PNG came out");
  return png;
}

/**
 * Resolves with null instead of rejecting when the canvas can't be encoded, such as one with a
 * side of 0, so callers have to check.
 */
export const canvasPng = (canvas: HTMLCanvasElement) =>
  new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, "image/png"));
