/*
 * Writes archives with `zipStream` and reads them back, with data given whole or in pieces,
 * compressed or stored. The last two tests look at the flow instead: an error in a source must
 * reach the reader, and a reader that stops must stop the source.
 */
import { randomBytes } from "node:crypto";
import { readZip } from "@velmora/testkit/read-zip";
import { expect, test } from "vitest";
import { type ZipEntry, zipStream } from "./zip-stream.ts";

async function archiveOf(entries: AsyncIterable<ZipEntry>): Promise<Buffer> {
  const chunks: Uint8Array[] = [];
  for await (const chunk of zipStream(entries)) chunks.push(chunk);
  return Buffer.concat(chunks);
}

test("every kind of entry can be read again", async () => {
  const long = Buffer.alloc(300_000, "some text, ");
  async function* pieces() {
    for (let at = 0; at < long.length; at += 50_000) yield long.subarray(at, at + 50_000);
  }
  const archive = await archiveOf(
    (async function* () {
      yield { name: "empty", data: Buffer.alloc(0), compress: false };
      yield { name: "größe.txt", data: Buffer.from("short"), compress: true };
      yield { name: "whole", data: long, compress: true };
      yield { name: "streamed", data: pieces(), compress: true };
      yield { name: "stored", data: pieces(), compress: false };
    })(),
  );
  // `stored` alone takes 300,000 bytes, so the other two long entries, 600,000 bytes together,
  // have to shrink into the remaining 10,000.
  expect(archive.length).toBeLessThan(long.length + 10_000);
  const files = readZip(archive);
  expect([...files.keys()]).toEqual(["empty", "größe.txt", "whole", "streamed", "stored"]);
  expect(files.get("größe.txt")?.toString()).toBe("short");
  for (const name of ["whole", "streamed", "stored"]) {
    expect(files.get(name)?.equals(long)).toBe(true);
  }
});

test("holds more entries than the old format can count", async () => {
  // A classic ZIP counts its entries in 16 bits, up to 65,535.
  const count = 65_540;
  const archive = await archiveOf(
    (async function* () {
      for (let index = 0; index < count; index++) {
        yield { name: String(index), data: Buffer.from(`${index}!`), compress: false };
      }
    })(),
  );
  const files = readZip(archive);
  expect(files.size).toBe(count);
  expect(files.get("65539")?.toString()).toBe("65539!");
});

test.each([true, false])(
  "a source that fails ends the archive (compressed: %s)",
  async (compress) => {
    async function* broken() {
      // One piece gets through first, so the failure comes in the middle of an entry.
      yield Buffer.from("half");
      throw new Error("disk gone");
    }
    async function* entries() {
      yield { name: "a", data: broken(), compress };
    }
    await expect(archiveOf(entries())).rejects.toThrow("disk gone");
  },
);

test.each([true, false])(
  "reads no further than it is read itself (compressed: %s)",
  async (compress) => {
    let pieces = 0;
    const ended = Promise.withResolvers<void>();
    async function* endless() {
      try {
        // Random bytes don't compress, so what is received keeps pace with what is produced.
        // Passing 1,000,000 bytes takes 16 pieces of 65,536, which leaves a few for buffers.
        for (; ; pieces++) yield randomBytes(64 * 1024);
      } finally {
        ended.resolve();
      }
    }
    async function* entries() {
      yield { name: "a", data: endless(), compress };
    }
    let received = 0;
    for await (const chunk of zipStream(entries())) {
      received += chunk.length;
      if (received > 1_000_000) break;
    }
    // Resolved only when the source is closed; if breaking off the loop didn't reach it, the test
    // would hang here until it timed out.
    await ended.promise;
    expect(pieces).toBeLessThan(24);
  },
);
