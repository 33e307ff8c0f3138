/*
 * Streams an HTTP answer to a ".part" file beside the target, and hashes and counts each piece on
 * its way. Once the stream has ended, size and digest are compared, and a rename puts the result
 * in place. A failure on that path removes the part, so an earlier file at the target stays as it
 * was.
 */
import { type BinaryToTextEncoding, createHash } from "node:crypto";
import { createWriteStream } from "node:fs";
import { rename, rm } from "node:fs/promises";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { codeOf } from "../../code-of.ts";

export interface Expected {
  readonly algorithm: "sha256" | "sha512";
  readonly digest: string;
  readonly encoding: BinaryToTextEncoding;
  /**
   * Left out, the digest alone decides.
   */
  readonly bytes?: number;
}

export interface DownloadOptions {
  readonly fetch: typeof fetch;
  readonly signal?: AbortSignal | undefined;
  /** Told of each piece that arrives. */
  readonly onBytes: (count: number) => void;
}

/** Gets a file that has to be exactly what is expected; else nothing of it stays. */
export async function download(
  url: string,
  file: string,
  expected: Expected,
  { fetch, signal, onBytes }: DownloadOptions,
): Promise<void> {
  const { host, pathname } = new URL(url);
  const name = pathname.split("/").at(-1);
  const answer = await fetch(url, signal ? { signal } : {});
  if (!answer.ok || !answer.body) {
    // The unread body is cancelled so that it doesn't keep the connection busy.
    await answer.body?.cancel();
    throw new Error(`${host} answered ${answer.status} for ${name}.`);
  }
  // Beside the target, so the rename stays within one file system.
  const part = `${file}.part`;
  const hash = createHash(expected.algorithm);
  let received = 0;
  const counted = async function* (pieces: AsyncIterable<Uint8Array>) {
    for await (const piece of pieces) {
      // Hashed before it is handed on, in the order in which it is written.
      hash.update(piece);
      received += piece.length;
      onBytes(piece.length);
      yield piece;
    }
  };
  try {
    await pipeline(Readable.fromWeb(answer.body), counted, createWriteStream(part));
    const isWhole = expected.bytes === undefined || received === expected.bytes;
    if (!isWhole || hash.digest(expected.encoding) !== expected.digest) {
      throw new Error(`${name} didn’t arrive intact (its checksum is wrong).`);
    }
    await rename(part, file);
  } catch (error) {
    await rm(part, { force: true });
    throw codeOf(error) === "ENOSPC" ? new Error(DISK_FULL) : error;
  }
}

const DISK_FULL = "There is no room left on the disk for the speech model (about 715 MB).";
