import { randomBytes } from "node:crypto";
import type { IncomingMessage } from "node:http";
import type { Socket } from "node:net";

/** A socket that a page opened, right after the request that asks for messages over it. */
export interface PageSocket {
  readonly socket: Socket;
  readonly headers: IncomingMessage["headers"];
  /** What came behind the request already. */
  readonly head: Buffer;
}

/** Lets the pages open sockets, each with a ticket that counts once. */
export class WindowPorts {
  readonly #origin: string;
  readonly #tickets = new Map<string, (socket: PageSocket) => void>();

  /** Of the app's own pages. */
  constructor(origin: string) {
    this.#origin = origin;
  }

  /** Returns the address at which a page gets its socket. */
  offer(taken: (socket: PageSocket) => void): string {
    const ticket = randomBytes(24).toString("base64url");
    this.#tickets.set(ticket, taken);
    // A page that has reloaded meanwhile never comes.
    setTimeout(() => this.#tickets.delete(ticket), TICKET_MS).unref();
    return `${this.#origin.replace("http:", "ws:")}/port/${ticket}`;
  }

  take({ url, headers }: IncomingMessage, socket: Socket, head: Buffer): void {
    const ticket = url?.replace(/^\/port\//, "") ?? "";
    const taken = this.#tickets.get(ticket);
    if (!taken || headers.origin !== this.#origin) {
      socket.end("HTTP/1.1 403 Forbidden\r\nContent-Length: 0\r\n\r\n");
      return;
    }
    this.#tickets.delete(ticket);
    taken({ socket, headers, head });
  }
}

const TICKET_MS = 60_000;
