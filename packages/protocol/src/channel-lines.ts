import type { Line } from "./channel.ts";

/** This process seen from a child process, or a child process seen from this one. */
interface ProcessPeer {
  readonly connected: boolean;
  send?(
    frame: unknown,
    socket: unknown,
    options: undefined,
    done: (error: Error | null) => void,
  ): boolean;
  on(event: "message", listener: (frame: unknown, socket: unknown) => void): unknown;
  on(event: "disconnect", listener: () => void): unknown;
}

/** The child has to be started with `serialization: "advanced"`, or bytes arrive as text. */
export function processLine(peer: ProcessPeer): Line {
  return {
    send: (frame, socket) => {
      // A failure means that the other side has just ended, which `disconnect` tells as well.
      if (peer.connected) peer.send?.(frame, socket, undefined, () => {});
    },
    onFrame: (listener) => void peer.on("message", listener),
    onClose: (listener) => void peer.on("disconnect", listener),
  };
}

/** A worker thread, or the port to the thread that started it. */
interface WorkerPeer {
  postMessage(frame: unknown): void;
  on(event: string, listener: (frame: unknown) => void): unknown;
}

export function workerLine(peer: WorkerPeer): Line {
  return {
    send: (frame) => peer.postMessage(frame),
    onFrame: (listener) => void peer.on("message", listener),
    onClose: (listener) => {
      // A port closes, a worker exits.
      peer.on("close", listener);
      peer.on("exit", listener);
    },
  };
}
