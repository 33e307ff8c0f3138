/** The brands of pictures, which share MP4's file format. */
const PICTURE_BRANDS: ReadonlySet<string> = new Set(
  "avif avis heic heix hevc mif1 msf1 heim heis hevm hevs".split(" "),
);

/** What a clip's first bytes tell; undefined for anything but MP4 and WebM. */
export function sniffVideo(bytes: Uint8Array): "video/mp4" | "video/webm" | undefined {
  const start = Buffer.from(bytes.subarray(0, 64)).toString("latin1");
  if (start.length >= 12 && start.startsWith("ftyp", 4)) {
    return PICTURE_BRANDS.has(start.slice(8, 12)) ? undefined : "video/mp4";
  }
  return start.startsWith("\x1aE\xdf\xa3") && start.includes("webm") ? "video/webm" : undefined;
}
