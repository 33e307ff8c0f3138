/*
 * Gives the PDF reader a tiny file that unpacks to 100 MiB, and expects each limit to end it with
 * its own message.
 */
import { deflateSync } from "node:zlib";
import { expect, test } from "vitest";
import { pdfText } from "./pdf-text.ts";

/** One page whose small content unpacks to a hundred megabytes. */
function packedPdf(): Buffer {
  // Spaces pack extremely well and show no text, so only the unpacking costs anything.
  const content = deflateSync(Buffer.alloc(100 * 1024 * 1024, " "));
  return Buffer.concat([
    Buffer.from(`%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 4 0 R/Resources<<>>>> endobj
4 0 obj <</Length ${content.length}/Filter/FlateDecode>> stream\n`),
    content,
    Buffer.from("\nendstream endobj\ntrailer <</Root 1 0 R>>\n%%EOF"),
  ]);
}

test("a PDF that takes too long or too much memory is given up", async () => {
  const bytes = packedPdf();
  const limits = { ms: 60_000, memory: 64 * 1024 * 1024 };
  await expect(pdfText(bytes, 100, limits)).rejects.toThrow(/memory/);
  // One millisecond is over before the thread can answer.
  await expect(pdfText(bytes, 100, { ...limits, ms: 1 })).rejects.toThrow("too much time");
});
