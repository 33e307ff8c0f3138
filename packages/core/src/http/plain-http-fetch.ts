import { once } from "node:events";
import http, { type ClientRequest, type IncomingMessage } from "node:http";
import https from "node:https";
import { pipeline, type Readable, type Transform } from "node:stream";
import { createBrotliDecompress, createGunzip, createInflate } from "node:zlib";
import { pinnedLookup } from "./address-guard.ts";
import { followRedirects, type HttpFetch } from "./follow-redirects.ts";

export const DEFAULT_IDLE_MS = 900_000;

export interface PlainHttpOptions {
  /** How long a request may receive nothing. */
  readonly idleMs?: number;
  /** Leaves every request without a pin to the fallback. */
  readonly pinnedOnly?: boolean;
  /** Takes requests over HTTPS too: services may be as silent while they make a clip. */
  readonly encryptedToo?: boolean;
}

export class NoResponseError extends Error {
  override readonly name = "NoResponseError";
  readonly idleMs: number;

  constructor(idleMs: number) {
    super(`No response for ${Math.round(idleMs / 60_000)} minutes`);
    this.idleMs = idleMs;
  }
}

/**
 * A `fetch` for servers on plain HTTP, which may be silent for many minutes while they load a model:
 * the platform's own client gives up on them. It also makes the requests with a pin, and hands all
 * others to the fallback.
 */
export function plainHttpFetch(fallback: HttpFetch, options: PlainHttpOptions = {}): HttpFetch {
  const { idleMs = 0, pinnedOnly = false, encryptedToo = false } = options;
  const limit = idleMs > 0 ? idleMs : DEFAULT_IDLE_MS;
  return followRedirects(async (input, init = {}) => {
    const url = input instanceof Request ? null : URL.parse(String(input));
    const isOurs = init.pin || encryptedToo ? /^https?:$/ : /^http:$/;
    if (!url || !isOurs.test(url.protocol) || (pinnedOnly && !init.pin)) {
      return fallback(input, init);
    }
    return send(url, init, limit);
  });
}

async function send(
  url: URL,
  init: NonNullable<Parameters<HttpFetch>[1]>,
  idleMs: number,
): Promise<Response> {
  const { method = "GET", signal, pin } = init;
  if (signal?.aborted) throw abortError(signal);
  const headers = new Headers(init.headers);
  // Reads any kind of body, and knows the content type of those that have one.
  const content = init.body ? new Response(init.body) : undefined;
  const type = content?.headers.get("content-type");
  if (type && !headers.has("content-type")) headers.set("content-type", type);
  // Some services turn away whoever doesn't say what they are.
  if (!headers.has("user-agent")) headers.set("user-agent", "node");
  const body = await content?.bytes();
  // Node.js leaves it out for methods that seldom have a body, which would then read as a request.
  if (body) headers.set("content-length", String(body.length));

  const request = (url.protocol === "https:" ? https : http).request(url, {
    method,
    headers: Object.fromEntries(headers),
    // A pooled connection may lead to another address than the pin, or be closed by now.
    agent: false,
    ...(pin && { lookup: pinnedLookup(pin) }),
  });
  const exchange = new Exchange(request, idleMs, signal);
  try {
    request.end(body);
    return toResponse(await exchange.answer(), method, exchange);
  } catch (failure) {
    exchange.close();
    throw exchange.explain(failure, "fetch failed");
  }
}

const WITHOUT_BODY: readonly number[] = [204, 205, 304];

function toResponse(answer: IncomingMessage, method: string, exchange: Exchange): Response {
  const { statusCode: status = 502, statusMessage: statusText = "", rawHeaders } = answer;
  const headers = new Headers();
  for (let at = 0; at + 1 < rawHeaders.length; at += 2) {
    headers.append(rawHeaders[at] ?? "", rawHeaders[at + 1] ?? "");
  }
  if (method === "HEAD" || WITHOUT_BODY.includes(status)) {
    exchange.close();
    return new Response(null, { status, statusText, headers });
  }
  const decoder = decoderFor(headers.get("content-encoding"));
  if (!decoder) return new Response(exchange.body(answer), { status, statusText, headers });
  headers.delete("content-encoding");
  headers.delete("content-length");
  // A failure reaches the reader through the decoder.
  const decoded = pipeline(answer, decoder, () => {});
  return new Response(exchange.body(decoded), { status, statusText, headers });
}

function decoderFor(encoding: string | null): Transform | undefined {
  switch (encoding?.trim().toLowerCase()) {
    case "gzip":
      return createGunzip();
    case "deflate":
      return createInflate();
    case "br":
      return createBrotliDecompress();
    default:
      return undefined;
  }
}

/** A request on its way, which its signal and too long a silence can end at any time. */
class Exchange {
  readonly #request: ClientRequest;
  readonly #signal: AbortSignal | null | undefined;
  readonly #idle: NodeJS.Timeout;
  #source: Readable | undefined;
  #stoppedBy: Error | undefined;

  constructor(request: ClientRequest, idleMs: number, signal: AbortSignal | null | undefined) {
    this.#request = request;
    this.#signal = signal;
    this.#idle = setTimeout(() => this.#stop(new NoResponseError(idleMs)), idleMs).unref();
    signal?.addEventListener("abort", this.#aborted, { once: true });
    // Failures are read where the answer or its next piece is awaited.
    request.on("error", () => {});
  }

  async answer(): Promise<IncomingMessage> {
    // A server that switches protocols ends the request without an error.
    const closed = once(this.#request, "close").then(() => {
      throw new Error("The connection was closed.");
    });
    const [answer] = await Promise.race([once(this.#request, "response"), closed]);
    this.#idle.refresh();
    return answer;
  }

  body(source: Readable): ReadableStream<Uint8Array> {
    this.#source = source;
    source.on("error", () => {});
    const pieces = source[Symbol.asyncIterator]();
    return new ReadableStream<Uint8Array>(
      {
        pull: async (controller) => {
          try {
            const { done, value } = await pieces.next();
            this.#idle.refresh();
            if (!done) return controller.enqueue(value);
            this.close();
            controller.close();
          } catch (failure) {
            this.close();
            controller.error(this.explain(failure, "terminated"));
          }
        },
        cancel: () => this.close(),
      },
      // Nothing is read ahead of the reader.
      { highWaterMark: 0 },
    );
  }

  close(): void {
    clearTimeout(this.#idle);
    this.#signal?.removeEventListener("abort", this.#aborted);
    this.#request.destroy();
    this.#source?.destroy();
  }

  /** What callers of a `fetch` expect: every failure of the network is a `TypeError`. */
  explain(failure: unknown, message: string): unknown {
    if (this.#stoppedBy) return this.#stoppedBy;
    const isAbort = failure instanceof Error && failure.name === "AbortError";
    return isAbort ? failure : new TypeError(message, { cause: failure });
  }

  readonly #aborted = () => this.#stop(abortError(this.#signal));

  #stop(reason: Error): void {
    this.#stoppedBy ??= reason;
    this.#request.destroy(reason);
    this.#source?.destroy(reason);
  }
}

function abortError(signal: AbortSignal | null | undefined): Error {
  const reason: unknown = signal?.reason;
  if (reason instanceof Error && reason.name === "AbortError") return reason;
  return new DOMException("The operation was aborted.", "AbortError");
}
