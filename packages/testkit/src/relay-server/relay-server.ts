import { once } from "node:events";
import { createServer, type IncomingMessage, type Server, STATUS_CODES } from "node:http";
import type { AddressInfo } from "node:net";
import type { Duplex } from "node:stream";
import { WebSocketServer } from "ws";
import { KeptRooms } from "./kept-rooms.ts";
import { PerMinute, RELAY_LIMITS, type RelayLimits } from "./relay-limits.ts";
import { type KeptRoom, type RelayFrame, RelayRoom } from "./relay-room.ts";

/** How often rooms are looked for whose host stayed away. */
const SWEEP_MS = 60_000;

export interface RelayPlace {
  readonly port?: number;
  /** By default only this computer reaches it. */
  readonly address?: string;
  /** The file that keeps its rooms for the next start. */
  readonly roomsFile?: string;
}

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
  readonly #address: string;
  readonly #port: number;
  #kept: KeptRooms | null;
  readonly #sweep: NodeJS.Timeout;
  #server: Server;
  readonly #sockets = new WebSocketServer({ noServer: true, maxPayload: 65_536 });
  readonly #rooms = new Map<string, RelayRoom>();
  readonly #creates = new PerMinute();
  readonly #joins = new PerMinute();

  static async start(
    limits: Partial<RelayLimits> = {},
    { port = 0, address = "127.0.0.1", roomsFile }: RelayPlace = {},
  ): Promise<RelayServer> {
    const server = createServer().listen(port, address);
    await once(server, "listening");
    const kept = roomsFile === undefined ? null : new KeptRooms(roomsFile);
    return new RelayServer(server, { ...RELAY_LIMITS, ...limits }, kept);
  }

  private constructor(server: Server, limits: RelayLimits, kept: KeptRooms | null) {
    const { address, port } = server.address() as AddressInfo;
    this.#address = address;
    this.#port = port;
    this.url = `http://${address.includes(":") ? `[${address}]` : address}:${port}`;
    this.#limits = limits;
    this.#kept = kept;
    for (const room of kept?.read() ?? []) this.#addRoom(room);
    this.#sweep = setInterval(() => this.#endOverdue(), SWEEP_MS).unref();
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
    this.#server = this.#serve(createServer().listen(this.#port, this.#address));
    await once(this.#server, "listening");
  }

  /** Those whose rooms are kept come back to the next one; all others find theirs closed. */
  async close(): Promise<void> {
    clearInterval(this.#sweep);
    if (!this.#kept) for (const room of this.#rooms.values()) room.close();
    // Whoever leaves from here on does so because of the end, and the next relay may have begun.
    this.#kept = null;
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
    const room = this.#room(/^\/v1\/rooms\/([^/?]+)$/.exec(request.url ?? "")?.[1]);
    if (request.method !== "DELETE" || !room) return { status: 404 };
    if (!isHostOf(room, request)) return { status: 403 };
    this.#end(room);
    return { status: 204 };
  }

  #room(id = ""): RelayRoom | undefined {
    this.#endOverdue();
    return this.#rooms.get(id);
  }

  #endOverdue(): void {
    for (const room of this.#rooms.values()) if (room.isOver) this.#end(room);
  }

  #end(room: RelayRoom): void {
    this.#rooms.delete(room.id);
    room.close();
    this.#keep();
  }

  #keep(): void {
    this.#kept?.write([...this.#rooms.values()].map(({ kept }) => kept));
  }

  #createRoom(request: IncomingMessage): { status: number; body?: object } {
    if (Number(request.headers["content-length"] ?? 0) > 0) return { status: 400 };
    if (!this.#creates.allows(senderOf(request), this.#limits.createsPerMinute))
      return { status: 429 };
    const { id: roomId, hostToken } = this.#addRoom();
    this.#keep();
    return { status: 201, body: { roomId, hostToken } };
  }

  #addRoom(kept?: KeptRoom): RelayRoom {
    const behaviour = {
      limits: this.#limits,
      carry: (frame: RelayFrame) => this.carry(frame),
      isMute: () => this.mute,
      changed: () => this.#keep(),
    };
    const room = new RelayRoom(behaviour, kept);
    this.#rooms.set(room.id, room);
    return room;
  }

  /** Answers the status of a refusal, or null for who is in. */
  #join(request: IncomingMessage, socket: Duplex, head: Buffer): number | null {
    const url = new URL(request.url ?? "/", this.url);
    const role = url.searchParams.get("role");
    const room = this.#room(/^\/v1\/rooms\/([^/]+)$/.exec(url.pathname)?.[1]);
    if (role !== "host" && role !== "guest") return 400;
    if (!room) return 404;
    if (role === "host" && !isHostOf(room, request)) return 403;
    if (role === "guest" && room.isFull) return 409;
    if (!this.#joins.allows(senderOf(request), this.#limits.joinsPerMinute)) return 429;
    this.#sockets.handleUpgrade(request, socket, head, (client) => {
      if (role === "host") room.joinHost(client);
      else room.joinGuest(client);
    });
    return null;
  }
}

/** A proxy on this computer, such as the one that speaks TLS, tells for whom it asks. */
function senderOf({ socket, headers }: IncomingMessage): string {
  const address = socket.remoteAddress ?? "";
  const isNear = /^(::ffff:)?127\.|^::1$/.test(address);
  const told = isNear ? String(headers["x-forwarded-for"] ?? "").split(",") : [];
  return told.at(-1)?.trim() || address;
}

const isHostOf = (room: RelayRoom, request: IncomingMessage): boolean =>
  request.headers.authorization === `Bearer ${room.hostToken}`;
