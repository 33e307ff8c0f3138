import { once } from "node:events";
import { createServer, type IncomingMessage, type Server, STATUS_CODES } from "node:http";
import type { AddressInfo } from "node:net";
import type { Duplex } from "node:stream";
import { WebSocketServer } from "ws";
import { PerMinute, RELAY_LIMITS, type RelayLimits } from "./relay-limits.ts";
import { type RelayFrame, RelayRoom } from "./relay-room.ts";

/**
 * Plays the relay service, on which one computer hosts a room and others join it. It refuses what
 * the real one refuses: wrong tokens, full rooms, too many joins, too much data, silence.
 */
export class RelayServer {
  readonly url: string;
  /** Says what arrives for a frame; tests lose, change, repeat or swap frames here. */
  carry: (frame: RelayFrame) => readonly Buffer[] = ({ bytes }) => [bytes];
  /** While it is set, connections open, but nothing comes over them. */
  mute = false;
  readonly #limits: RelayLimits;
  readonly #port: number;
  #server: Server;
  readonly #sockets = new WebSocketServer({ noServer: true, maxPayload: 65_536 });
  readonly #rooms = new Map<string, RelayRoom>();
  readonly #creates = new PerMinute();
  readonly #joins = new PerMinute();

  static async start(limits: Partial<RelayLimits> = {}): Promise<RelayServer> {
    const server = createServer().listen(0, "127.0.0.1");
    await once(server, "listening");
    return new RelayServer(server, { ...RELAY_LIMITS, ...limits });
  }

  private constructor(server: Server, limits: RelayLimits) {
    this.#port = (server.address() as AddressInfo).port;
    this.url = `http://127.0.0.1:${this.#port}`;
    this.#limits = limits;
    this.#server = this.#serve(server);
  }

  /** Breaks the connections of all hosts or guests; they may come back at once. */
  drop(who: "host" | "guests"): void {
    for (const room of this.#rooms.values()) room.drop(who);
  }

  /** Can't be reached from here on, and keeps its rooms. */
  async goDown(): Promise<void> {
    this.#server.close();
    this.#server.closeAllConnections();
    this.drop("host");
    this.drop("guests");
    await once(this.#server, "close");
  }

  async comeBack(): Promise<void> {
    this.#server = this.#serve(createServer().listen(this.#port, "127.0.0.1"));
    await once(this.#server, "listening");
  }

  async close(): Promise<void> {
    for (const room of this.#rooms.values()) room.close();
    if (this.#server.listening) await this.goDown();
  }

  #serve(server: Server): Server {
    server.on("request", (request, response) => {
      const answer = this.#answer(request);
      response.writeHead(answer.status, { "content-type": "application/json" });
      response.end(answer.body && JSON.stringify(answer.body));
    });
    server.on("upgrade", (request, socket, head) => {
      const status = this.#join(request, socket, head);
      if (status !== null) socket.end(`HTTP/1.1 ${status} ${STATUS_CODES[status]}\r\n\r\n`);
    });
    return server;
  }

  #answer(request: IncomingMessage): { status: number; body?: object } {
    if (request.method === "POST" && request.url === "/v1/rooms") return this.#createRoom(request);
    const room = this.#rooms.get(/^\/v1\/rooms\/([^/?]+)$/.exec(request.url ?? "")?.[1] ?? "");
    if (request.method !== "DELETE" || !room) return { status: 404 };
    if (!isHostOf(room, request)) return { status: 403 };
    room.close();
    this.#rooms.delete(room.id);
    return { status: 204 };
  }

  #createRoom(request: IncomingMessage): { status: number; body?: object } {
    if (Number(request.headers["content-length"] ?? 0) > 0) return { status: 400 };
    if (!this.#creates.allows(this.#limits.createsPerMinute)) return { status: 429 };
    const behaviour = {
      limits: this.#limits,
      carry: (frame: RelayFrame) => this.carry(frame),
      isMute: () => this.mute,
    };
    const room: RelayRoom = new RelayRoom(behaviour, () => this.#rooms.delete(room.id));
    this.#rooms.set(room.id, room);
    return { status: 201, body: { roomId: room.id, hostToken: room.hostToken } };
  }

  /** Answers the status of a refusal, or null for who is in. */
  #join(request: IncomingMessage, socket: Duplex, head: Buffer): number | null {
    const url = new URL(request.url ?? "/", this.url);
    const role = url.searchParams.get("role");
    const room = this.#rooms.get(/^\/v1\/rooms\/([^/]+)$/.exec(url.pathname)?.[1] ?? "");
    if (role !== "host" && role !== "guest") return 400;
    if (!room) return 404;
    if (role === "host" && !isHostOf(room, request)) return 403;
    if (role === "guest" && room.isFull) return 409;
    if (!this.#joins.allows(this.#limits.joinsPerMinute)) return 429;
    this.#sockets.handleUpgrade(request, socket, head, (client) => {
      if (role === "host") room.joinHost(client);
      else room.joinGuest(client);
    });
    return null;
  }
}

const isHostOf = (room: RelayRoom, request: IncomingMessage): boolean =>
  request.headers.authorization === `Bearer ${room.hostToken}`;
