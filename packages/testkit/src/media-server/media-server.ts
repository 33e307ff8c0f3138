/**
 * The services that make pictures, clips and sounds, played from a script. Each is an object that
 * answers requests in its real wire format, and refuses what the real one refuses:
 *
 *     const painter = new OpenAiImages();
 *     const server = await startMediaServer(painter);
 *     const baseUrl = server.url;
 *     …
 *     server.log[0]?.json;     // what was sent
 *     await server.close();
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { type WebSocket, WebSocketServer } from "ws";

export interface MediaService {
  /** The request's signal fires when whoever asked hangs up. */
  answer(request: LoggedMediaRequest): Response | Promise<Response>;
  /** For services that tell over a WebSocket how a job gets on. */
  connected?(socket: WebSocket, url: URL): void;
}

export interface LoggedMediaRequest {
  readonly method: string;
  readonly url: URL;
  readonly headers: Headers;
  readonly body: Uint8Array<ArrayBuffer>;
  /** The body, when it is JSON. */
  readonly json: Readonly<Record<string, unknown>> | undefined;
  /** The body, when it is a form. */
  readonly form: FormData | undefined;
  readonly signal: AbortSignal;
}

export async function startMediaServer(service: MediaService): Promise<MediaServer> {
  const server = new MediaServer(service);
  await server.listen();
  return server;
}

export class MediaServer {
  readonly log: LoggedMediaRequest[] = [];
  readonly #service: MediaService;
  readonly #server: Server;
  readonly #sockets = new WebSocketServer({ noServer: true });

  constructor(service: MediaService) {
    this.#service = service;
    this.#server = createServer((request, response) => {
      this.#answer(request, response).catch((error: Error) => response.destroy(error));
    });
    this.#server.on("upgrade", (request, socket, head) => {
      const { connected } = service;
      if (!connected) {
        socket.destroy();
        return;
      }
      this.#sockets.handleUpgrade(request, socket, head, (client) =>
        connected.call(service, client, this.#urlOf(request)),
      );
    });
  }

  get url(): string {
    return `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
  }

  async listen(): Promise<void> {
    await new Promise<void>((resolve) => {
      this.#server.listen(0, "127.0.0.1", resolve);
    });
  }

  async close(): Promise<void> {
    for (const socket of this.#sockets.clients) socket.terminate();
    const closed = new Promise((resolve) => this.#server.close(resolve));
    this.#server.closeAllConnections();
    await closed;
  }

  async #answer(incoming: IncomingMessage, outgoing: ServerResponse): Promise<void> {
    const hungUp = new AbortController();
    outgoing.on("close", () => hungUp.abort());
    const request = await this.#read(incoming, hungUp.signal);
    this.log.push(request);
    const response = await this.#service.answer(request);
    outgoing.writeHead(response.status, Object.fromEntries(response.headers));
    if (response.body) await pipeline(Readable.fromWeb(response.body), outgoing);
    else outgoing.end();
  }

  async #read(incoming: IncomingMessage, signal: AbortSignal): Promise<LoggedMediaRequest> {
    const headers = new Headers();
    for (const [name, value] of Object.entries(incoming.headers)) headers.set(name, String(value));
    const body = new Uint8Array(
      await new Response(Readable.toWeb(incoming) as ReadableStream).arrayBuffer(),
    );
    const type = headers.get("content-type") ?? "";
    const content = new Response(body, { headers: { "content-type": type } });
    return {
      method: incoming.method ?? "GET",
      url: this.#urlOf(incoming),
      headers,
      body,
      json:
        type.includes("json") && body.length > 0
          ? JSON.parse(Buffer.from(body).toString())
          : undefined,
      form: type.startsWith("multipart/form-data") ? await content.formData() : undefined,
      signal,
    };
  }

  #urlOf({ url = "/" }: IncomingMessage): URL {
    return new URL(url, this.url);
  }
}
