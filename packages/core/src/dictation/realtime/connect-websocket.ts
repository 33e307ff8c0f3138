/*
 * Opens a WebSocket and hands it out as a small text-only socket once it is open. Until then a
 * failure rejects the promise; afterwards the end of the connection goes to `onClose`. The abort
 * signal closes the socket in both stages.
 */
import { WebSocket } from "ws";
import { after } from "../../after.ts";
import { systemClock } from "../../clock.ts";

/** An open connection over which text goes both ways. */
export interface TextSocket {
  send(text: string): void;
  close(): void;
}

export interface SocketHandlers {
  readonly onMessage: (text: string) => void;
  readonly onClose: (code: number, reason: string) => void;
}

export type ConnectSocket = (
  url: string,
  headers: Readonly<Record<string, string>>,
  handlers: SocketHandlers,
  signal: AbortSignal,
) => Promise<TextSocket>;

const OPEN_TIMEOUT_MS = 10_000;

export const connectWebSocket: ConnectSocket = (url, headers, handlers, signal) => {
  const { host } = new URL(url);
  const { promise, resolve, reject } = Promise.withResolvers<TextSocket>();
  const socket = new WebSocket(url, { headers });
  const close = () => socket.close();
  // Decides who learns of a close: the handler, or whoever still waits for the promise.
  let isOpen = false;
  signal.addEventListener("abort", close, { once: true });
  const stopWaiting = after(systemClock, OPEN_TIMEOUT_MS, () => {
    // Rejects before closing: a promise settles once, so the close that follows can't replace this
    // message with the one about a refusal.
    reject(new Error(`${host} didn’t answer.`));
    socket.close();
  });

  socket.on("open", () => {
    isOpen = true;
    stopWaiting();
    resolve({ send: (text) => socket.send(text), close });
  });
  socket.on("message", (data, isBinary) => {
    if (!isBinary) handlers.onMessage(String(data));
  });
  // A close follows, which tells the rest.
  socket.on("error", () => {});
  socket.on("close", (code, reason) => {
    stopWaiting();
    // A signal may outlive the socket, and would otherwise hold on to it.
    signal.removeEventListener("abort", close);
    if (isOpen) handlers.onClose(code, reason.toString());
    else reject(new Error(`The connection to ${host} was refused.`));
  });
  return promise;
};
