import type { MessageTransport } from "@velmora/protocol/rpc/jsonrpc";
import type { RawData, WebSocket } from "ws";

/** One JSON text in each frame; a frame that holds none is dropped. */
export function socketTransport(socket: WebSocket): MessageTransport {
  const handlers = new Set<(message: unknown) => void>();
  // One listener for all handlers, so that a frame is read once, however many there are.
  socket.on("message", (data: RawData, isBinary: boolean) => {
    const message = isBinary ? undefined : parsed(data.toString());
    if (message !== undefined) for (const handler of [...handlers]) handler(message);
  });
  return {
    send: (message) => {
      if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(message));
    },
    onMessage: (handler) => {
      handlers.add(handler);
      return () => handlers.delete(handler);
    },
    onClose: (handler) => {
      socket.on("close", handler);
      return () => socket.off("close", handler);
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
