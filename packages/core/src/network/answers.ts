/*
 * Writes whole HTTP answers to a `ServerResponse`. Text, JSON and pages go through `send`, which
 * adds their length and forbids guessing the type, while `sendStream` expects status and headers
 * to be written already. Each helper ends the response, so nothing may be written after it.
 */
import type { OutgoingHttpHeaders, ServerResponse } from "node:http";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";

/** For what never changes at its address. */
export const FOR_EVER = "max-age=31536000, immutable";

export function sendText(
  response: ServerResponse,
  status: number,
  text: string,
  headers: OutgoingHttpHeaders = {},
): void {
  const type = "text/plain; charset=utf-8";
  // The caller's headers come last and replace a default, but only when spelled the same:
  // `content-type` would be a second key.
  send(response, status, text, { "Content-Type": type, ...headers });
}

export function sendJson(
  response: ServerResponse,
  status: number,
  body: object,
  headers: OutgoingHttpHeaders = {},
): void {
  const own = { "Content-Type": "application/json", "Cache-Control": "no-store" };
  send(response, status, JSON.stringify(body), { ...own, ...headers });
}

export function sendPage(response: ServerResponse, html: string, policy: string): void {
  send(response, 200, html, {
    "Content-Type": "text/html; charset=utf-8",
    "Content-Security-Policy": policy,
    "Cache-Control": "no-cache",
  });
}

/** Sends what the headers announced. A source that fails ends the connection. */
export async function sendStream(
  source: Readable | ReadableStream<Uint8Array>,
  response: ServerResponse,
): Promise<void> {
  try {
    await pipeline(source, response);
  } catch (error) {
    // Players and browsers leave in the middle of a file all the time.
    if (!isCode(error, "ERR_STREAM_PREMATURE_CLOSE")) throw error;
  }
}

function send(
  response: ServerResponse,
  status: number,
  body: string,
  headers: OutgoingHttpHeaders,
): void {
  // Counts bytes, not characters: "é" is one character but two bytes, and too small a length would
  // cut the text short.
  const length = { "Content-Length": Buffer.byteLength(body), "X-Content-Type-Options": "nosniff" };
  // `length` is spread last, so a caller can't replace these two by the same names.
  response.writeHead(status, { ...headers, ...length });
  response.end(body);
}

function isCode(error: unknown, code: string): boolean {
  return error instanceof Error && "code" in error && error.code === code;
}
