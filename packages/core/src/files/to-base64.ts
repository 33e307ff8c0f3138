import { setImmediate as others } from "node:timers/promises";

/** A multiple of three, so that the pieces' texts fit together. */
const PIECE_BYTES = 768 * 1024;

/** The same as `toString("base64")`, with room for everybody else in between. */
export async function toBase64(bytes: Buffer): Promise<string> {
  let text = "";
  for (let start = 0; start < bytes.length; start += PIECE_BYTES) {
    if (start > 0) await others();
    text += bytes.toString("base64", start, start + PIECE_BYTES);
  }
  return text;
}
