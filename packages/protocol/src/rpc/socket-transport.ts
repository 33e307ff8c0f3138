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
  toString(): string;
}

/** One JSON text in each frame; a frame that holds none is dropped. */
export function socketTransport(socket: Socket): Required<MessageTransport> {
  const handlers = new Set<(message: unknown) => void>();
  // One listener for all handlers, so that a frame is read once, however many there are.
  socket.on("message", (data, isBinary) => {
    const message = isBinary ? undefined : parsed(data.toString());
    if (message !== undefined) for (const handler of [...handlers]) handler(message);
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
