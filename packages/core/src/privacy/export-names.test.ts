/*
 * Checks that a Japanese name of 180 letters, 540 bytes without its ending, comes out below 256
 * bytes from both functions and keeps `.docx`.
 */
import { expect, test } from "vitest";
import { attachmentName, storedFileName } from "./export-names.ts";

test("names fit into what file systems take, and keep their ending", () => {
  const name = `${"報告書".repeat(60)}.docx`;
  const use = { name, sha: "a".repeat(64), mime: "text/plain", ordinal: 7 } as never;
  for (const made of [storedFileName("i".repeat(36), name), attachmentName(use)]) {
    expect(Buffer.byteLength(made)).toBeLessThan(256);
    expect(made).toMatch(/報告書.*\.docx$/);
  }
});
