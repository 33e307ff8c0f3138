import { mp4Facts } from "./mp4-facts.ts";
import { webmFacts } from "./webm-facts.ts";

export type VideoMime = "video/mp4" | "video/webm";

export interface VideoFacts {
  readonly mime: VideoMime;
  /** Of the first track with pictures; 0 when the headers don't tell, as `height`. */
  readonly width: number;
  readonly height: number;
  /** Has a sound track. */
  readonly audio: boolean;
  readonly seconds?: number;
  readonly fps?: number;
}

/** As the headers have it: a length or frame rate may be any number. */
export interface ClipFacts extends Pick<VideoFacts, "width" | "height" | "audio"> {
  readonly seconds: number | undefined;
  readonly fps: number | undefined;
}

const MAX_MB = 512;

/** The brands of pictures, which share MP4's file format. */
const PICTURE_BRANDS: ReadonlySet<string> = new Set(
  "avif avis heic heix hevc mif1 msf1 heim heis hevm hevs".split(" "),
);

/** What a clip's first bytes tell; undefined for anything but MP4 and WebM. */
export function sniffVideo(bytes: Uint8Array): VideoMime | undefined {
  const start = asBuffer(bytes).toString("latin1", 0, 64);
  if (start.length >= 12 && start.startsWith("ftyp", 4)) {
    return PICTURE_BRANDS.has(start.slice(8, 12)) ? undefined : "video/mp4";
  }
  return start.startsWith("\x1aE\xdf\xa3") && start.includes("webm") ? "video/webm" : undefined;
}

/** The type of a clip that may be kept. Fails with a sentence about any other file. */
export function checkVideo(bytes: Uint8Array): VideoMime {
  if (bytes.length === 0) throw new Error("The video came back empty.");
  if (bytes.length > MAX_MB * 1_048_576) {
    throw new Error(`The video is larger than ${MAX_MB} MB.`);
  }
  const mime = sniffVideo(bytes);
  if (!mime) throw new Error("What came back isn't an MP4 or WebM video.");
  return mime;
}

/** Reads the headers alone. Those of a damaged file tell nothing. */
export function videoFacts(bytes: Uint8Array): VideoFacts {
  const mime = sniffVideo(bytes);
  if (!mime) throw new Error("That isn't an MP4 or WebM video.");
  const data = asBuffer(bytes);
  try {
    const facts = mime === "video/mp4" ? mp4Facts(data) : webmFacts(data);
    const { width, height, audio, seconds = 0, fps = 0 } = facts;
    const rate = Math.round(fps * 100) / 100;
    return {
      mime,
      width,
      height,
      audio,
      ...(isLength(seconds) && { seconds }),
      ...(isLength(rate) && { fps: rate }),
    };
  } catch {
    return { mime, width: 0, height: 0, audio: false };
  }
}

const isLength = (value: number) => value > 0 && Number.isFinite(value);

const asBuffer = ({ buffer, byteOffset, length }: Uint8Array) =>
  Buffer.from(buffer, byteOffset, length);
