/** How a stored file is answered over HTTP, wherever that happens. */

/** The most bytes that one partial answer carries. */
export const RANGE_CHUNK_BYTES = 16 * 1024 * 1024;

/** Only these are shown in place; anything else, like SVG or HTML, could run scripts. */
export const INLINE_BLOB_TYPES: readonly string[] = [
  "image/png",
  "image/jpeg",
  "image/gif",
  "image/webp",
  "image/avif",
  "video/mp4",
  "video/webm",
  "audio/mpeg",
  "audio/wav",
  "audio/ogg",
  "audio/flac",
  "audio/mp4",
  "audio/aac",
  "audio/webm",
];

/** Positions of the first and the last byte. */
export interface ByteRange {
  readonly start: number;
  readonly end: number;
}

type BlobBody = ReadableStream<Uint8Array> | Uint8Array<ArrayBuffer>;

export interface BlobSource {
  readonly mime: string;
  readonly size: number;
  whole(): BlobBody | Promise<BlobBody>;
  slice(start: number, end: number): BlobBody | Promise<BlobBody>;
}

export async function blobResponse(
  source: BlobSource,
  rangeHeader?: string | null,
  extra: Readonly<Record<string, string>> = {},
): Promise<Response> {
  const { mime, size } = source;
  const headers = new Headers(blobHeaders(mime));
  for (const [name, value] of Object.entries(extra)) headers.set(name, value);

  const range = parseByteRange(rangeHeader, size);
  if (range === "unsatisfiable") {
    headers.set("Content-Range", `bytes */${size}`);
    return new Response(null, { status: 416, headers });
  }
  if (range === null) {
    headers.set("Content-Length", String(size));
    return new Response(await source.whole(), { status: 200, headers });
  }
  const { start, end } = range;
  headers.set("Content-Range", `bytes ${start}-${end}/${size}`);
  headers.set("Content-Length", String(end - start + 1));
  return new Response(await source.slice(start, end), { status: 206, headers });
}

export function blobHeaders(mime: string): Record<string, string> {
  const inline = INLINE_BLOB_TYPES.includes(mime);
  return {
    "Content-Type": inline ? mime : "application/octet-stream",
    "Content-Disposition": inline ? "inline" : "attachment",
    "Content-Security-Policy": "default-src 'none'; sandbox",
    "X-Content-Type-Options": "nosniff",
    "Accept-Ranges": "bytes",
  };
}

/** What a Range header asks of `size` bytes; null means the whole, as for a list of ranges. */
export function parseByteRange(
  header: string | null | undefined,
  size: number,
): ByteRange | "unsatisfiable" | null {
  const [, first = "", last = ""] = /^bytes=(\d*)-(\d*)$/.exec(header?.trim() ?? "") ?? [];
  if (first === "" && last === "") return null;

  // Without a first position, the other number counts bytes from the end.
  const start = first === "" ? Math.max(0, size - Number(last)) : Number(first);
  const end = first === "" || last === "" ? size - 1 : Math.min(Number(last), size - 1);
  if (start >= size || start > end) return "unsatisfiable";
  return { start, end: Math.min(end, start + RANGE_CHUNK_BYTES - 1) };
}
