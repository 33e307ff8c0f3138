import { randomBytes, timingSafeEqual } from "node:crypto";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo, Socket } from "node:net";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";

/** Answers the requests to one of the app's addresses. */
export type Site = (request: Request) => Promise<Response>;

export type TakeSocket = (request: IncomingMessage, socket: Socket, head: Buffer) => void;

export interface Served {
  /** By host name. */
  readonly sites: Readonly<Record<string, Site>>;
  /** Takes the sockets that pages open. */
  readonly takeSocket: TakeSocket;
}

/**
 * Serves the app's pages to the app's browser alone: as its proxy, with a password that only this
 * browser gets. So each address lasts, whatever port is free, and other programs are refused.
 */
export class AddressServer {
  readonly user = "velmora";
  readonly password = randomBytes(32).toString("base64url");
  readonly #held: string;
  readonly #expected: Buffer;
  readonly #proxy: Server;
  /** Never listens: it reads what comes through the tunnels of the proxy. */
  readonly #tunnelled: Server;

  #served: Served | null = null;

  /** What is asked of the held address is never answered. */
  constructor(held: string) {
    this.#held = held;
    const credentials = Buffer.from(`${this.user}:${this.password}`).toString("base64");
    this.#expected = Buffer.from(`Basic ${credentials}`);
    this.#proxy = createServer((request, response) => void this.#answer(request, response));
    this.#proxy.on("connect", (request, socket: Socket, head: Buffer) => {
      this.#tunnel(request, socket, head);
    });
    this.#tunnelled = createServer((_, response) => response.writeHead(404).end());
    this.#tunnelled.on("upgrade", (request, socket: Socket, head: Buffer) => {
      this.#served?.takeSocket(request, socket, head);
    });
  }

  /** Answers the port. */
  async listen(): Promise<number> {
    const listening = Promise.withResolvers<void>();
    this.#proxy.once("error", listening.reject);
    this.#proxy.listen(0, "127.0.0.1", listening.resolve);
    await listening.promise;
    return (this.#proxy.address() as AddressInfo).port;
  }

  /** From now on there is something to see. */
  serve(served: Served): void {
    this.#served = served;
  }

  close(): void {
    this.#proxy.close();
    this.#proxy.closeAllConnections();
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (request.url === this.#held) return;
    if (!this.#mayAsk(request)) {
      response.writeHead(407, { "Proxy-Authenticate": CHALLENGE }).end();
      return;
    }
    const url = URL.parse(request.url ?? "");
    const site = url?.protocol === "http:" && this.#served?.sites[url.host];
    if (!site) {
      response.writeHead(403).end("Only Velmora’s own pages are served here.");
      return;
    }
    try {
      await send(await site(webRequest(request, url)), request, response);
    } catch (error) {
      // The page went away, or a file did while it was read.
      if (!response.headersSent) response.writeHead(500);
      response.end();
      if (!request.destroyed) console.error(`${url.host} failed:`, error);
    }
  }

  #tunnel(request: IncomingMessage, socket: Socket, head: Buffer): void {
    socket.on("error", () => socket.destroy());
    const host = request.url?.replace(/:80$/, "") ?? "";
    if (!this.#mayAsk(request)) {
      socket.end(`${REFUSED} 407 Proxy Authentication Required\r\n${CHALLENGE_HEADERS}\r\n\r\n`);
    } else if (!Object.hasOwn(this.#served?.sites ?? {}, host)) {
      socket.end(`${REFUSED} 403 Forbidden\r\nContent-Length: 0\r\n\r\n`);
    } else {
      socket.write("HTTP/1.1 200 Connection Established\r\n\r\n");
      if (head.length > 0) socket.unshift(head);
      this.#tunnelled.emit("connection", socket);
    }
  }

  #mayAsk({ headers }: IncomingMessage): boolean {
    const given = Buffer.from(headers["proxy-authorization"] ?? "");
    return given.length === this.#expected.length && timingSafeEqual(given, this.#expected);
  }
}

const REFUSED = "HTTP/1.1";
const CHALLENGE = 'Basic realm="Velmora"';
const CHALLENGE_HEADERS = `Proxy-Authenticate: ${CHALLENGE}\r\nContent-Length: 0`;

function webRequest(request: IncomingMessage, url: URL): Request {
  const headers = new Headers();
  for (const [name, value] of Object.entries(request.headers)) {
    if (!name.startsWith("proxy-")) headers.set(name, String(value));
  }
  return new Request(url, { method: request.method ?? "GET", headers });
}

async function send(
  answer: Response,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  response.writeHead(answer.status, Object.fromEntries(answer.headers));
  if (!answer.body || request.method === "HEAD") {
    response.end();
    return;
  }
  await pipeline(Readable.fromWeb(answer.body), response);
}
