import type { WebSocket } from "ws";

const PING_MS = 60_000;
/** A long answer on a slow line holds back what comes after it for a while. */
const MOST_UNANSWERED = 3;

/**
 * Ends the socket once its client has stopped reading or is gone without a word. Neither closes a
 * connection, and all that is sent to it would pile up in memory.
 */
export function endWhenSilent(socket: WebSocket, pingMs = PING_MS): void {
  let unanswered = 0;
  const timer = setInterval(() => {
    if (unanswered === MOST_UNANSWERED) {
      socket.terminate();
      return;
    }
    unanswered++;
    socket.ping();
  }, pingMs).unref();
  socket.on("pong", () => {
    unanswered = 0;
  });
  socket.on("close", () => clearInterval(timer));
}
