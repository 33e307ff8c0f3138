/*
 * Answers requests for stored files by their SHA-256 hash. Each request is checked, then goes to
 * the server in server mode and to the local backend otherwise. Both ways return null for a file
 * they don't have, which becomes a 404 in one place. Both add the same access headers.
 */
import { blobHeaders, blobResponse } from "@velmora/protocol/blob-http";
import type { Connection } from "@velmora/protocol/connection";
import type { Site } from "../../runtime/addresses/address-server.ts";
import type { StoredFile } from "../host/blob-reads.ts";
import { addressOf } from "./hosts.ts";
import { fetchServerBlob } from "./server-blob.ts";

export interface BlobSiteOptions {
  readonly connection: () => Connection | null;
  readonly token: () => string | null;
  readonly readLocal: (sha256: string, range?: string) => Promise<StoredFile | null>;
  readonly fetch: typeof fetch;
}

/**
 * Exactly 64 lower-case hex digits. Anything else, such as upper case or a longer path, ends as a
 * 404 before a file is looked up.
 */
const SHA256 = /^[0-9a-f]{64}$/;

/** The app's own pages alone may read the bytes; anyone may show them. */
const ACCESS = {
  "Access-Control-Allow-Origin": addressOf("ui"),
  "Access-Control-Expose-Headers": "Content-Range, Content-Length, Accept-Ranges",
};

/** The stored files of the backend or the server, by their hash, whole or in ranges. */
export function blobSite(options: BlobSiteOptions): Site {
  const answer = async ({ url, headers }: Request): Promise<Response | null> => {
    const sha256 = new URL(url).pathname.slice(1);
    if (!SHA256.test(sha256)) return null;
    const range = headers.get("range") ?? undefined;
    // Read for each request, so a change of connection counts from the next one on.
    const connection = options.connection();
    return connection?.mode === "server"
      ? await ofServer(options, connection.serverUrl, sha256, range)
      : await ofBackend(options, sha256, range);
  };
  return async (request) => (await answer(request)) ?? new Response("Not found", { status: 404 });
}

/** The backend has cut the bytes to the range already, by the same rule. */
async function ofBackend(
  { readLocal }: BlobSiteOptions,
  sha256: string,
  range: string | undefined,
): Promise<Response | null> {
  const file = await readLocal(sha256, range);
  if (!file) return null;
  const { mime, size, bytes } = file;
  // Whole and slice give the same bytes, since cutting them again would take the range out of an
  // already cut piece.
  return await blobResponse({ mime, size, whole: () => bytes, slice: () => bytes }, range, ACCESS);
}

async function ofServer(
  { token, fetch }: BlobSiteOptions,
  serverUrl: string,
  sha256: string,
  range: string | undefined,
): Promise<Response | null> {
  const file = await fetchServerBlob({ serverUrl, token: token(), fetch }, sha256, range);
  if (!file) return null;
  const { status, body, mime, contentRange, length } = file;
  // Status 416 means the range can't be met: the body and its length are left out, but
  // Content-Range stays if the server sent one.
  return new Response(status === 416 ? null : body, {
    status,
    headers: {
      ...blobHeaders(mime),
      ...ACCESS,
      ...(contentRange && { "Content-Range": contentRange }),
      ...(length && status !== 416 && { "Content-Length": length }),
    },
  });
}
