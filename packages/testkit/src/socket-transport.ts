import type { MessageTransport } from "@velmora/protocol/rpc/jsonrpc";
import type { RawData, WebSocket } from "ws";

/** One JSON text in each frame; a frame that holds none is dropped. */
export function socketTransport(socket: WebSocket): MessageTransport {
  return {
    send: (message) => {
      if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(message));
    },
    onMessage: (handler) => {
      const listener = (data: RawData, isBinary: boolean) => {
        const message = isBinary ? undefined : parsed(data.toString());
        if (message !== undefined) handler(message);
      };
      socket.on("message", listener);
      return () => socket.off("message", listener);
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
