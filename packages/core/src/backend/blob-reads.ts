import { Readable } from "node:stream";
import type { BlobSource } from "@velmora/protocol/blob-http";
import { isLocal } from "./backend-platform.ts";
import type { Services } from "./services.ts";

export interface BlobContent {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly mime: string;
}

export interface StoredBlob extends BlobSource {
  slice(start: number, end: number): Promise<Uint8Array<ArrayBuffer>>;
}

/** Whoever asks: callers have checked who may see the file. */
export async function readBlob(
  { blobs }: Services,
  sha256: string,
): Promise<BlobContent | undefined> {
  const facts = blobs.info(sha256);
  return facts && { bytes: new Uint8Array(await blobs.read(sha256)), mime: facts.mime };
}

export async function readBlobFor(
  services: Services,
  userId: string,
  sha256: string,
): Promise<BlobContent | undefined> {
  return (await isReadable(services, userId, sha256)) ? readBlob(services, sha256) : undefined;
}

/** Undefined for a file that isn't stored, and for one that the person may not see. */
export async function blobSource(
  services: Services,
  userId: string,
  sha256: string,
): Promise<StoredBlob | undefined> {
  const { blobs } = services;
  if (!(await isReadable(services, userId, sha256))) return undefined;
  const facts = blobs.info(sha256);
  return (
    facts && {
      mime: facts.mime,
      size: facts.size,
      whole: () => Readable.toWeb(blobs.stream(sha256)),
      slice: async (start, end) => new Uint8Array(await blobs.readRange(sha256, start, end)),
    }
  );
}

/** Files of a session on another computer are fetched from there when somebody first wants them. */
async function isReadable(
  { platform, blobs, blobAccess, coopGateway }: Services,
  userId: string,
  sha256: string,
): Promise<boolean> {
  if (isLocal(platform)) {
    if (!blobs.info(sha256)) await coopGateway.fetchBlob(null, sha256).catch(() => false);
    return true;
  }
  if (await blobAccess.canRead(userId, sha256)) return true;
  const mayComeFromHost = platform.surface === "web" && coopGateway.connectedFor(userId);
  return mayComeFromHost && (await coopGateway.fetchBlob(userId, sha256).catch(() => false));
}
