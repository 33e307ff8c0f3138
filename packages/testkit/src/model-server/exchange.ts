import { once } from "node:events";
import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from "node:http";
import { setImmediate as nextTurn, setTimeout as sleep } from "node:timers/promises";
import { constants, createBrotliCompress, createDeflate, createGzip } from "node:zlib";
import { asObject, type JsonObject, parseJson } from "./json.ts";
import type { RequestKind } from "./model-request.ts";

/** What one request was and what became of it. Times are milliseconds since 1970. */
export interface LoggedRequest {
  readonly service: string;
  readonly method: string;
  readonly path: string;
  readonly query: URLSearchParams;
  readonly headers: IncomingHttpHeaders;
  /** The parsed body; a form's fields; an empty object without either. */
  readonly body: JsonObject;
  readonly text: string;
  readonly arrived: number;
  ended?: number;
  /** When the client went away before the answer was whole. */
  hungUp?: number;
  status?: number;
  model?: string;
  kind?: RequestKind;
  /** Requests of the same model that ran when this one came, itself included. */
  atOnce?: number;
  /** Why the real service would have refused it, or that no rule fits. */
  complaint?: string;
  /** What a server's own habit had against it. */
  refusal?: string;
}

type Encoding = "gzip" | "deflate" | "br";

/** One request and the means to answer it, piece by piece. */
export class Exchange {
  readonly log: LoggedRequest;
  readonly address: string;
  readonly #response: ServerResponse;
  readonly #gone = new AbortController();
  #oneByte = false;
  #encoding: Encoding | undefined;
  #encoder: ReturnType<typeof createGzip> | undefined;

  constructor(response: ServerResponse, log: LoggedRequest, address: string) {
    this.log = log;
    this.address = address;
    this.#response = response;
    response.once("close", () => {
      if (response.writableFinished) log.ended = Date.now();
      else log.hungUp = Date.now();
      this.#gone.abort();
    });
  }

  get headers(): IncomingHttpHeaders {
    return this.log.headers;
  }

  get body(): JsonObject {
    return this.log.body;
  }

  get started(): boolean {
    return this.#response.headersSent;
  }

  get over(): boolean {
    return this.#gone.signal.aborted || this.#response.writableEnded;
  }

  json(body: unknown, status = 200, headers: Record<string, string> = {}): void {
    this.send(status, JSON.stringify(body), { "content-type": "application/json", ...headers });
  }

  send(status: number, body: string | Buffer, headers: Record<string, string> = {}): void {
    this.log.status = status;
    this.#response.writeHead(status, headers).end(body);
  }

  /** Waits, unless the client goes away first. */
  async wait(milliseconds: number): Promise<void> {
    await sleep(milliseconds, undefined, { signal: this.#gone.signal }).catch(() => undefined);
  }

  async silence(): Promise<void> {
    if (!this.over) await once(this.#gone.signal, "abort");
  }

  sendByteByByte(): void {
    this.#oneByte = true;
  }

  compress(encoding: Encoding): void {
    this.#encoding = encoding;
  }

  start(contentType: string, headers: Record<string, string> = {}): void {
    this.log.status = 200;
    const encoding = this.#encoding;
    this.#response.writeHead(200, {
      "content-type": contentType,
      ...(encoding && { "content-encoding": encoding }),
      ...headers,
    });
    if (encoding) {
      this.#encoder = encoderFor(encoding);
      this.#encoder.pipe(this.#response);
    }
  }

  async write(text: string): Promise<void> {
    if (this.over) return;
    if (this.#encoder) {
      const encoder = this.#encoder;
      encoder.write(text);
      await new Promise<void>((done) => encoder.flush(done));
    } else if (this.#oneByte) {
      for (const byte of Buffer.from(text)) {
        this.#response.write(Buffer.of(byte));
        // Without a few turns of the event loop between them, the client would read many bytes as one piece.
        for (let turn = 0; turn < 3; turn++) await nextTurn();
      }
    } else if (!this.#response.write(text)) {
      await Promise.race([once(this.#response, "drain"), this.silence()]);
    }
  }

  end(): void {
    (this.#encoder ?? this.#response).end();
  }

  reset(): void {
    this.#response.socket?.resetAndDestroy();
  }
}

export async function readText(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk);
  return Buffer.concat(chunks).toString("utf8");
}

/** JSON, whatever the client calls it, or else the fields of a form. */
export function readBody(text: string): JsonObject {
  const value = parseJson(text);
  return value === undefined ? Object.fromEntries(new URLSearchParams(text)) : asObject(value);
}

function encoderFor(encoding: Encoding) {
  if (encoding === "gzip") return createGzip();
  if (encoding === "deflate") return createDeflate();
  return createBrotliCompress({ params: { [constants.BROTLI_PARAM_QUALITY]: 1 } });
}
