import type { MessageTransport } from "./jsonrpc.ts";

/** What this needs of a WebSocket as Node.js programs have it. */
interface Socket {
  readonly readyState: number;
  readonly OPEN: number;
  send(text: string): void;
  on(event: "message", listener: (data: Text, isBinary: boolean) => void): unknown;
  on(event: "close", listener: () => void): unknown;
  off(event: "close", listener: () => void): unknown;
}

interface Text {
  readonly byteLength?: number;
  toString(): string;
}

/** Reads large frames elsewhere, where a whole file as text holds nobody up. */
export interface LargeFrames {
  readonly from: number;
  /** Fails for what is no JSON. */
  readonly read: (data: Text) => Promise<unknown>;
}

/** One JSON text in each frame; a frame that holds none is dropped. */
export function socketTransport(socket: Socket, large?: LargeFrames): Required<MessageTransport> {
  const handlers = new Set<(message: unknown) => void>();
  const tell = (message: unknown) => {
    if (message !== undefined) for (const handler of [...handlers]) handler(message);
  };
  // What comes after a large frame waits for it, so that messages keep their order.
  let before: Promise<unknown> | null = null;
  // One listener for all handlers, so that a frame is read once, however many there are.
  socket.on("message", (data, isBinary) => {
    if (isBinary) return;
    const isLarge = large !== undefined && (data.byteLength ?? 0) >= large.from;
    if (!before && !isLarge) {
      tell(parsed(data.toString()));
      return;
    }
    const message = isLarge
      ? large.read(data).catch(() => undefined)
      : Promise.resolve(parsed(data.toString()));
    const mine = Promise.all([message, before]).then(([read]) => {
      if (before === mine) before = null;
      tell(read);
    });
    before = mine;
  });
  return {
    send: (message) => {
      if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(message));
    },
    onMessage: (handler) => {
      handlers.add(handler);
      return () => void handlers.delete(handler);
    },
    onClose: (handler) => {
      socket.on("close", handler);
      return () => void socket.off("close", handler);
    },
  };
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
