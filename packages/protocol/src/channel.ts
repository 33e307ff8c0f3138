import { PortEnd } from "./port-end.ts";

/** One end of a line that carries structured records both ways, each direction in its order. */
export interface Port {
  /** Does nothing once the port is closed. */
  post(message: unknown): void;
  /** Returns the function that removes the listener. What came before the first one waits for it. */
  onMessage(listener: (message: unknown, port: Port | null) => void): () => void;
  onClose(listener: () => void): () => void;
  close(): void;
}

/** Joins two processes. */
export interface Channel extends Port {
  /** Sends a message together with a new port, and returns this side's end of it. */
  postWithPort(message: unknown): Port;
  /** Sends a message together with a socket, which the other side takes over as a port. */
  postWithSocket(message: unknown, socket: unknown, facts: unknown): void;
}

/** What carries the frames of a channel: between processes, or between a process and its worker. */
export interface Line {
  /** Only a line between processes carries sockets. */
  send(frame: unknown, socket?: unknown): void;
  onFrame(listener: (frame: unknown, socket?: unknown) => void): void;
  onClose(listener: () => void): void;
}

/**
 * The port that a frame is for, seen from the sender. Each side numbers the ports that it opens from
 * 1, and the other side knows them by the negative number, so that the two never collide.
 */
export interface Frame {
  readonly port: number;
  readonly message?: unknown;
  readonly opens?: number;
  /** What to know of the socket that comes along. */
  readonly socket?: unknown;
  readonly closes?: boolean;
}

const MAIN = 0;

/** Makes a port of a socket that came from another process. */
export type AdoptSocket = (socket: unknown, facts: unknown) => Port;

/**
 * Message ports can't pass between processes, so all ports of a channel share one line. Where sockets
 * may come as well, a port over one has nothing to do with the line from then on.
 */
export function channelOver(line: Line, adopt?: AdoptSocket): Channel {
  const ports = new Map<number, PortEnd>();
  let opened = 0;

  const open = (id: number): PortEnd => {
    const end = new PortEnd(
      (frame) => line.send({ port: id, ...frame }),
      () => ports.delete(id),
    );
    ports.set(id, end);
    return end;
  };

  line.onFrame((frame, socket) => {
    // Only the channel's other end writes to the line.
    const { port, message, opens, closes, socket: facts } = frame as Frame;
    const end = ports.get(port === MAIN ? MAIN : -port);
    if (closes) end?.closed();
    else if (opens !== undefined) end?.received(message, open(-opens));
    else end?.received(message, socket && adopt ? adopt(socket, facts) : null);
  });
  line.onClose(() => {
    for (const end of [...ports.values()]) end.closed();
  });

  const main = open(MAIN);
  return Object.assign(main, {
    postWithPort: (message: unknown): Port => {
      const id = ++opened;
      const end = open(id);
      main.send({ message, opens: id });
      return end;
    },
    postWithSocket: (message: unknown, socket: unknown, facts: unknown) => {
      line.send({ port: MAIN, message, socket: facts }, socket);
    },
  });
}
