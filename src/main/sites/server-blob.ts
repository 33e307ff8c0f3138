export interface ServerAccess {
  readonly serverUrl: string;
  readonly token: string | null;
  readonly fetch: typeof fetch;
}

export interface ServerBlob {
  readonly status: number;
  readonly body: ReadableStream<Uint8Array<ArrayBuffer>> | null;
  readonly mime: string;
  readonly contentRange: string | null;
  readonly length: string | null;
}

/** A stored file of the server, or null when it can't be had. */
export async function fetchServerBlob(
  { serverUrl, token, fetch }: ServerAccess,
  sha256: string,
  range?: string,
): Promise<ServerBlob | null> {
  const answer = await fetch(`${serverUrl}/api/blobs/${sha256}`, {
    headers: {
      // A packed answer would have another length than the range that it says.
      "Accept-Encoding": "identity",
      ...(token && { Authorization: `Bearer ${token}` }),
      ...(range && { Range: range }),
    },
  }).catch(() => null);
  if (!answer || !(answer.ok || answer.status === 416)) return null;
  const { status, body, headers } = answer;
  return {
    status,
    body,
    mime: headers.get("content-type") ?? "application/octet-stream",
    contentRange: headers.get("content-range"),
    length: headers.get("content-length"),
  };
}
