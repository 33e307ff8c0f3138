import type { Backend } from "@velmora/core/backend/create-backend";
import { parseByteRange } from "@velmora/protocol/blob-http";

export interface BlobPart {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly mime: string;
  /** Of the whole file. */
  readonly size: number;
}

/** What the shell's pages show of a stored file: the whole of it, or the range that they ask for. */
export async function readBlob(
  backend: Pick<Backend, "blobSource" | "readBlob">,
  sha256: string,
  rangeHeader: string | undefined,
): Promise<BlobPart | null> {
  const source = await backend.blobSource(LOCAL_PERSON, sha256);
  if (!source) return null;
  const { mime, size } = source;
  const range = parseByteRange(rangeHeader, size);
  if (range === "unsatisfiable") return { bytes: new Uint8Array(), mime, size };
  if (range) return { bytes: await source.slice(range.start, range.end), mime, size };
  const whole = await backend.readBlob(sha256);
  return whole ? { ...whole, size: whole.bytes.byteLength } : null;
}

/** The desktop app's pages are its one person's. */
const LOCAL_PERSON = "";
