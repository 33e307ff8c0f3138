import type { WindowPicture } from "@velmora/protocol/desktop-bridge";
import type { PageCapture } from "../../runtime/app-window.ts";

const MOST_PIXELS = 2560;

/** A picture of a window for a report, which no screen makes too large. Null when there is nothing in it. */
export async function capturedPicture(capture: PageCapture | null): Promise<WindowPicture | null> {
  if (!capture?.width || !capture.height) return null;
  const scale = Math.min(1, MOST_PIXELS / Math.max(capture.width, capture.height));
  return {
    mime: "image/png",
    dataBase64: await capture.png(scale),
    width: Math.round(capture.width * scale),
    height: Math.round(capture.height * scale),
  };
}
