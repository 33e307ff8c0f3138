import { WorkflowRefused } from "./workflow-refused.ts";

const PNG_SIGNATURE = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);

/** The texts of a PNG by their keywords. Of two with the same keyword, the later one counts. */
export function pngTextChunks(png: Buffer): ReadonlyMap<string, string> {
  if (!png.subarray(0, PNG_SIGNATURE.length).equals(PNG_SIGNATURE)) {
    throw new WorkflowRefused("That file isn't a PNG.");
  }
  const texts = new Map<string, string>();
  let position = PNG_SIGNATURE.length;
  // Around its data, a chunk has its length, its type and a checksum of four bytes each.
  while (position + 12 <= png.length) {
    const start = position + 8;
    const end = start + png.readUInt32BE(position);
    const type = png.toString("latin1", position + 4, start);
    if (end > png.length || type === "IEND") break;
    if (type === "tEXt") {
      const data = png.toString("latin1", start, end);
      const keywordEnd = data.indexOf("\0");
      if (keywordEnd > 0) texts.set(data.slice(0, keywordEnd), data.slice(keywordEnd + 1));
    }
    position = end + 4;
  }
  return texts;
}
