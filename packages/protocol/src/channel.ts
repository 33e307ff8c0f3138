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
}

/** What carries the frames of a channel: between processes, or between a process and its worker. */
export interface Line {
  send(frame: unknown): void;
  onFrame(listener: (frame: unknown) => void): void;
  onClose(listener: () => void): void;
}

/**
 * The port that a frame is for, seen from the sender. Each side numbers the ports that it opens from
 * 1, and the other side knows them by the negative number, so that the two never collide.
 */
interface Frame {
  readonly port: number;
  readonly message?: unknown;
  readonly opens?: number;
  readonly closes?: boolean;
}

const MAIN = 0;

/** Message ports can't pass between processes, so all ports of a channel share one line. */
export function channelOver(line: Line): Channel {
  const ports = new Map<number, End>();
  let opened = 0;

  const open = (id: number): End => {
    const end = new End(
      (frame) => line.send({ port: id, ...frame }),
      () => ports.delete(id),
    );
    ports.set(id, end);
    return end;
  };

  line.onFrame((frame) => {
    // Only the channel's other end writes to the line.
    const { port, message, opens, closes } = frame as Frame;
    const end = ports.get(port === MAIN ? MAIN : -port);
    if (closes) end?.closed();
    else end?.received(message, opens === undefined ? null : open(-opens));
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
  });
}

class End implements Port {
  readonly #write: (frame: Omit<Frame, "port">) => void;
  readonly #forget: () => void;
  readonly #listeners = new Set<(message: unknown, port: Port | null) => void>();
  readonly #closeListeners = new Set<() => void>();
  #waiting: (readonly [message: unknown, port: Port | null])[] | null = [];
  #isClosed = false;

  constructor(write: (frame: Omit<Frame, "port">) => void, forget: () => void) {
    this.#write = write;
    this.#forget = forget;
  }

  post(message: unknown): void {
    this.send({ message });
  }

  send(frame: Omit<Frame, "port">): void {
    if (!this.#isClosed) this.#write(frame);
  }

  onMessage(listener: (message: unknown, port: Port | null) => void): () => void {
    this.#listeners.add(listener);
    // A moment later, so that the caller has finished what the messages need.
    queueMicrotask(() => this.#deliverWaiting());
    return () => this.#listeners.delete(listener);
  }

  onClose(listener: () => void): () => void {
    if (this.#isClosed) queueMicrotask(listener);
    else this.#closeListeners.add(listener);
    return () => this.#closeListeners.delete(listener);
  }

  close(): void {
    this.send({ closes: true });
    this.closed();
  }

  received(message: unknown, port: Port | null): void {
    if (this.#waiting) this.#waiting.push([message, port]);
    else for (const listener of [...this.#listeners]) listener(message, port);
  }

  closed(): void {
    if (this.#isClosed) return;
    this.#isClosed = true;
    this.#forget();
    for (const listener of this.#closeListeners) listener();
  }

  #deliverWaiting(): void {
    const waiting = this.#waiting ?? [];
    this.#waiting = null;
    for (const [message, port] of waiting) this.received(message, port);
  }
}
