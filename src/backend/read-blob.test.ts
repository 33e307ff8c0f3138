/*
 * Checks how much `readBlob` fetches for a range header, with a fake backend that records the
 * lengths it is asked for.
 */
import { expect, test } from "vitest";
import { readBlob } from "./read-blob.ts";

const MiB = 1024 * 1024;
const size = 40 * MiB;
const mime = "video/mp4";

/** A stored file whose parts are named by their length, so that nothing big is read. */
const backend = (readBytes: (length: number) => void) => {
  const read = (length: number) => {
    readBytes(length);
    // Only a read of the full 40 MiB gives a byte back, so the last case below shows a size of 1.
    return new Uint8Array(length === size ? 1 : 0);
  };
  return {
    blobSource: async (_person: string, sha256: string) =>
      sha256 === "stored"
        ? {
            mime,
            size,
            whole: () => read(size),
            slice: async (start: number, end: number) => read(end - start + 1),
          }
        : undefined,
    readBlob: async () => ({ bytes: read(size), mime }),
  };
};

// An open range is cut to 16 MiB. Both ends are inclusive, so 10-19 reads 19 - 10 + 1 = 10 bytes.
// An empty suffix can't be satisfied and reads nothing.
test.each<[range: string | undefined, read: number[], shownSize: number]>([
  ["bytes=0-", [16 * MiB], size],
  ["bytes=10-19", [10], size],
  ["bytes=-0", [], size],
  [undefined, [size], 1],
])("a page that asks for %s gets that much of the file", async (range, lengths, shownSize) => {
  const read: number[] = [];
  const part = await readBlob(
    backend((length) => read.push(length)),
    "stored",
    range,
  );
  expect(part).toMatchObject({ mime, size: shownSize });
  expect(read).toEqual(lengths);
});

test("a file that isn't stored has nothing to read", async () => {
  expect(
    await readBlob(
      backend(() => expect.unreachable()),
      "missing",
      undefined,
    ),
  ).toBeNull();
});
