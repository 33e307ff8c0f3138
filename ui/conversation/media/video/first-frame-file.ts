/*
 * Loads a clip into a video element that is never put into the page, paints its first picture onto
 * a canvas and returns that as a PNG file. It rejects when the clip can't be loaded in time, has
 * no picture or can't be turned into a PNG.
 */
import { canvasPng } from "../image/image-as-png.ts";

const FIRST_FRAME_TIMEOUT_MS = 15_000;

/** The picture that a clip begins with, as a file. */
export async function firstFrameFile(
  url: string,
  timeoutMs = FIRST_FRAME_TIMEOUT_MS,
): Promise<File> {
  const video = document.createElement("video");
  // Has to be set before the address is: a picture from another origin loaded without it would
  // taint the canvas, which then can't be exported.
  video.crossOrigin = "anonymous";
  video.muted = true;
  video.preload = "auto";
  video.playsInline = true;
  try {
    await firstData(video, url, timeoutMs);
    const { videoWidth: width, videoHeight: height } = video;
    // Both are 0 for a file that holds only sound.
    if (!width || !height) throw new Error("The video has no picture to take.");
    const canvas = document.createElement("canvas");
    canvas.width = width;
    canvas.height = height;
    canvas.getContext("2d")?.drawImage(video, 0, 0);
    const png = await canvasPng(canvas);
    if (!png) throw new Error("The picture could not be taken.");
    return new File([png], "first-frame.png", { type: "image/png" });
  } finally {
    // Lets go of the file, which may be large.
    video.removeAttribute("src");
    video.load();
  }
}

function firstData(video: HTMLVideoElement, url: string, timeoutMs: number): Promise<void> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(
      () => reject(new Error("The video took too long to load.")),
      timeoutMs,
    );
    // From `loadeddata` on, the picture at the current position can be painted; the metadata alone
    // would not be enough.
    video.onloadeddata = () => {
      clearTimeout(timer);
      resolve();
    };
    video.onerror = () => {
      clearTimeout(timer);
      reject(new Error("The video could not be loaded."));
    };
    // Set after the handlers, so that neither event can be missed.
    video.src = url;
    video.load();
  });
}
