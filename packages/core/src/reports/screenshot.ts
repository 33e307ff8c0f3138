/*
 * Turns a picture sent as base64 into bytes for a report, or gives a sentence that tells the
 * person what to do. The bytes are checked before the sides: first that there are some, then how
 * many, then whether their signature fits the type that was named. Callers tell the two results
 * apart by whether they get a string.
 */
import { REPORT_LIMITS } from "@velmora/protocol/report-limits";
import type { ReportImageType, ReportScreenshotInfo } from "@velmora/protocol/reports";

/** As the app sends it. */
export interface SentScreenshot {
  readonly mime: ReportImageType;
  readonly dataBase64: string;
  readonly width: number;
  readonly height: number;
}

export interface ReportScreenshot extends Omit<ReportScreenshotInfo, "bytes"> {
  readonly bytes: Uint8Array<ArrayBuffer>;
}

const MAX_SIDE = 2 * REPORT_LIMITS.screenshotSide;

/** The picture, or a sentence that says why it can't be sent. */
export function reportScreenshot(name: string, sent: SentScreenshot): ReportScreenshot | string {
  const { mime, width, height } = sent;
  const bytes = Buffer.from(sent.dataBase64, "base64");
  // Buffer skips what isn't base64 instead of throwing, so a text without a usable character ends
  // here too.
  if (bytes.length === 0) return "A screenshot is empty. Take it out and add it again.";
  if (bytes.length > REPORT_LIMITS.screenshotBytes) {
    return "A screenshot is too large, even compressed. Take it out, or crop it.";
  }
  if (typeOf(bytes) !== mime) {
    return "A screenshot is not the picture it says it is. Take it out and add it again.";
  }
  if (width > MAX_SIDE || height > MAX_SIDE) {
    return "A screenshot is too large. Take it out and add it again.";
  }
  return { name, mime, width, height, bytes };
}

function typeOf(picture: Buffer): ReportImageType | undefined {
  // In latin1 each byte becomes one character, so "\x89" is the byte 0x89. Twelve reach just to
  // the end of "WEBP", after "RIFF" and four bytes of any value.
  const start = picture.toString("latin1", 0, 12);
  if (start.startsWith("\x89PNG")) return "image/png";
  if (start.startsWith("\xff\xd8\xff")) return "image/jpeg";
  return /^RIFF[\s\S]{4}WEBP/.test(start) ? "image/webp" : undefined;
}
