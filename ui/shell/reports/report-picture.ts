import type { WindowPicture } from "@velmora/protocol/desktop-bridge";
import { REPORT_LIMITS } from "@velmora/protocol/report-limits";
import { fileToBase64 } from "../../client/file-to-base64.ts";
import { newId } from "../../client/new-id.ts";

/** A picture that goes with a report, small enough to be sent. */
export interface ReportPicture {
  readonly id: string;
  readonly mime: "image/webp" | "image/jpeg";
  readonly dataBase64: string;
  readonly width: number;
  readonly height: number;
  readonly bytes: number;
  /** Shows it in this window; to be revoked when the picture goes. */
  readonly url: string;
  /** A picture of the app's window, or one that the person added. */
  readonly source: "window" | "added";
}

/** Why a picture can't be taken, in a sentence for the person. */
export class PictureRefusal extends Error {}

const PICTURE_STEPS = [
  { quality: 0.86, scale: 1 },
  { quality: 0.78, scale: 1 },
  { quality: 0.72, scale: 0.75 },
  { quality: 0.65, scale: 0.5 },
];

export async function compressReportPicture(
  file: Blob,
  source: ReportPicture["source"],
): Promise<ReportPicture> {
  if (!file.type.startsWith("image/") || file.type === "image/svg+xml") {
    throw new PictureRefusal(
      "Only pictures can be attached (PNG, JPEG, WebP, GIF, HEIC where the browser reads it).",
    );
  }
  const bitmap = await createImageBitmap(file).catch(() => {
    throw new PictureRefusal("That picture could not be read. Try a PNG or JPEG.");
  });
  try {
    const fit = Math.min(1, REPORT_LIMITS.screenshotSide / Math.max(bitmap.width, bitmap.height));
    for (const { quality, scale } of PICTURE_STEPS) {
      const canvas = drawn(bitmap, fit * scale);
      const encoded = canvas && (await encode(canvas, quality));
      if (!encoded) break;
      if (encoded.blob.size > REPORT_LIMITS.screenshotBytes) continue;
      const { blob, mime } = encoded;
      return {
        ...{ id: newId(), mime, source, bytes: blob.size },
        ...{ width: canvas.width, height: canvas.height },
        dataBase64: await base64Of(blob),
        url: URL.createObjectURL(blob),
      };
    }
    throw new PictureRefusal(
      "That picture is too large, even made smaller. Crop it and try again.",
    );
  } finally {
    bitmap.close();
  }
}

/** What the desktop shell sees of the window. */
export function windowCapturePicture({
  mime,
  dataBase64,
}: Pick<WindowPicture, "mime" | "dataBase64">): Promise<ReportPicture> {
  const bytes = Uint8Array.from(atob(dataBase64), (sign) => sign.charCodeAt(0));
  return compressReportPicture(new Blob([bytes], { type: mime }), "window");
}

function drawn(bitmap: ImageBitmap, scale: number): HTMLCanvasElement | null {
  const canvas = document.createElement("canvas");
  canvas.width = Math.max(1, Math.round(bitmap.width * scale));
  canvas.height = Math.max(1, Math.round(bitmap.height * scale));
  const context = canvas.getContext("2d");
  context?.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
  return context && canvas;
}

/** Browsers that can't write WebP give another type instead. */
async function encode(canvas: HTMLCanvasElement, quality: number) {
  for (const mime of ["image/webp", "image/jpeg"] as const) {
    const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, mime, quality));
    if (blob?.type === mime) return { blob, mime };
  }
  return null;
}

const base64Of = (blob: Blob) =>
  fileToBase64(blob).catch(() => {
    throw new Error("Could not read the picture.");
  });
