/*
 * Checks range parsing by itself, then whole responses built over ten bytes in memory. The parser
 * gives null, inclusive offsets or "unsatisfiable", and the responses show the matching statuses
 * 200, 206 and 416.
 */
import { expect, test } from "vitest";
import { blobResponse, parseByteRange, RANGE_CHUNK_BYTES } from "./blob-http.ts";

const MiB = 1024 * 1024;

// Ends past the size are cut to the last byte, and one answer holds at most a chunk. In the last
// row the final 30 MiB of 40 start at 10 MiB, and the chunk stops them before 26 MiB.
test.each([
  [undefined, 1000, null],
  ["bytes=-", 1000, null],
  ["items=0-1", 1000, null],
  ["bytes=0-1,5-6", 1000, null],
  ["bytes = 0-1", 1000, null],
  [" bytes=0- ", 1000, { start: 0, end: 999 }],
  ["bytes=0-5000", 1000, { start: 0, end: 999 }],
  ["bytes=-100", 1000, { start: 900, end: 999 }],
  ["bytes=-5000", 1000, { start: 0, end: 999 }],
  ["bytes=-0", 1000, "unsatisfiable"],
  ["bytes=1000-", 1000, "unsatisfiable"],
  ["bytes=500-100", 1000, "unsatisfiable"],
  ["bytes=0-", 0, "unsatisfiable"],
  ["bytes=-5", 0, "unsatisfiable"],
  ["bytes=0-", 40 * MiB, { start: 0, end: RANGE_CHUNK_BYTES - 1 }],
  [`bytes=-${30 * MiB}`, 40 * MiB, { start: 10 * MiB, end: 26 * MiB - 1 }],
])("of %j and %j bytes, the range is %j", (header, size, range) => {
  expect(parseByteRange(header, size)).toEqual(range);
});

/**
 * Each digit equals its own offset, so a body shows which bytes were sent.
 */
const bytes = new TextEncoder().encode("0123456789");
const answer = (range?: string, mime = "image/png") =>
  blobResponse(
    {
      mime,
      size: bytes.length,
      whole: () => bytes,
      // `end` is inclusive but the array's `slice` excludes it: "bytes=2-4" needs `slice(2, 5)` to
      // give "234".
      slice: (start, end) => bytes.slice(start, end + 1),
    },
    range,
    { "cache-control": "private", "accept-ranges": "none", "content-length": "7" },
  );

test.each([
  [undefined, 200, "0123456789", null, "10"],
  ["bytes=2-4", 206, "234", "bytes 2-4/10", "3"],
  ["bytes=10-", 416, "", "bytes */10", "7"],
])(
  "a request with the range %j is answered with %j and %j",
  async (range, status, body, contentRange, length) => {
    const response = await answer(range);
    expect(response.status).toBe(status);
    expect(await response.text()).toBe(body);
    expect(response.headers.get("Content-Range")).toBe(contentRange);
    // The caller's length of 7 gives way to the real one when bytes are sent, and stays on the
    // 416.
    expect(response.headers.get("Content-Length")).toBe(length);
    expect(response.headers.get("Cache-Control")).toBe("private");
    expect(response.headers.get("Accept-Ranges")).toBe("none");
  },
);

test.each([
  ["image/png", "image/png", "inline"],
  ["image/png; q=1", "application/octet-stream", "attachment"],
  ["image/svg+xml", "application/octet-stream", "attachment"],
  ["text/html", "application/octet-stream", "attachment"],
])("%s is served as %s, %s", async (mime, type, disposition) => {
  // A parameter after the type is enough to lose inline display, as the second row shows.
  const { headers } = await answer(undefined, mime);
  expect(headers.get("Content-Type")).toBe(type);
  expect(headers.get("Content-Disposition")).toBe(disposition);
  expect(headers.get("Content-Security-Policy")).toBe("default-src 'none'; sandbox");
});
