import { isUtf8 } from "node:buffer";
import { createHash } from "node:crypto";
import { closeSync, constants, fstatSync, openSync, readSync } from "node:fs";
import type { RunnerResult } from "@velmora/protocol/runner";
import { ioError } from "../errors.ts";
import { LineRange } from "./line-range.ts";

/** Text can grow sixfold when it is escaped, and a line to the client ends at 64 Mi characters. */
const MAX_TEXT_BYTES = 8 * 1024 * 1024;
/** Callers put whole files of up to 16 MiB through without looking at `truncated`. */
const MAX_RAW_BYTES = 32 * 1024 * 1024;
const CHUNK_BYTES = 1024 * 1024;

export interface ReadRequest {
  readonly path: string;
  readonly encoding: "utf8" | "base64";
  /** The first line of text. */
  readonly offset?: number | undefined;
  /** Lines of text, or bytes. */
  readonly limit?: number | undefined;
  readonly maxBytes?: number | undefined;
}

/** Reads the whole file in any case, for its hash and its number of lines, but keeps only a part. */
export function readFile(request: ReadRequest): RunnerResult<"fs.read"> {
  const { path, encoding, offset, limit, maxBytes } = request;
  const isText = encoding === "utf8";
  const range = new LineRange(
    isText
      ? { first: offset ?? 0, count: limit ?? Number.POSITIVE_INFINITY, maxBytes: MAX_TEXT_BYTES }
      : {
          first: 0,
          count: Number.POSITIVE_INFINITY,
          maxBytes: Math.min(limit ?? MAX_RAW_BYTES, MAX_RAW_BYTES),
        },
  );
  const hash = createHash("sha256");
  let size = 0;
  let hasZero = false;
  const take = (chunk: Buffer) => {
    hash.update(chunk);
    range.push(chunk);
    hasZero ||= chunk.includes(0);
    size += chunk.length;
  };
  readChunks(path, take, maxBytes);

  const bytes = isText ? range.wholeCharacters() : range.bytes();
  // Only who reads the whole file may write it back, and would then lose what isn't UTF-8.
  const isWhole = offset === undefined && limit === undefined;
  return {
    content: bytes.toString(encoding),
    binary: hasZero || (isText && isWhole && !isUtf8(bytes)),
    truncated: range.cut,
    size,
    totalLines: range.totalLines,
    sha256: hash.digest("hex"),
  };
}

export function hashFile(path: string): string {
  const hash = createHash("sha256");
  readChunks(path, (chunk) => {
    hash.update(chunk);
  });
  return hash.digest("hex");
}

/** The chunk's memory is used again for the next one. */
function readChunks(
  path: string,
  onChunk: (chunk: Buffer) => void,
  maxBytes = Number.POSITIVE_INFINITY,
): void {
  // A named pipe without a writer would otherwise hold the worker for ever.
  const file = openSync(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  try {
    const stats = fstatSync(file);
    if (stats.isDirectory()) throw ioError("EISDIR", `'${path}' is a folder`);
    if (!stats.isFile()) throw ioError("EINVAL", `'${path}' is not a regular file`);
    if (stats.size > maxBytes) throw ioError("EFBIG", `'${path}' is too large`);
    const buffer = Buffer.allocUnsafeSlow(CHUNK_BYTES);
    for (let length = readSync(file, buffer); length > 0; length = readSync(file, buffer)) {
      onChunk(buffer.subarray(0, length));
    }
  } finally {
    closeSync(file);
  }
}
