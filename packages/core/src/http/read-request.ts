import type { IncomingMessage } from "node:http";

/** Undefined when the body is longer. */
export async function readRequest(
  request: IncomingMessage,
  maxBytes: number,
): Promise<string | undefined> {
  const chunks: Buffer[] = [];
  let bytes = 0;
  for await (const chunk of request.iterator({ destroyOnReturn: false })) {
    bytes += chunk.length;
    if (bytes > maxBytes) break;
    chunks.push(chunk);
  }
  if (bytes <= maxBytes) return Buffer.concat(chunks).toString();
  // The next request on the connection comes after the rest, which nobody else reads.
  request.resume();
  return undefined;
}
