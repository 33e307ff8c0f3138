/*
 * Turns HTTP upgrades into RPC connections for the listener. Host, origin and path are judged
 * before the handshake; a token is only picked out here and handed on with the connection. A
 * socket therefore starts as a stranger's, with a small allowance, until the listener calls
 * `onSignIn`.
 */
import type { IncomingMessage } from "node:http";
import type { Duplex } from "node:stream";
import { WebSocketServer } from "ws";
import { clientTransport, MAX_CLIENT_MESSAGE } from "./client-transport.ts";
import { endWhenSilent } from "./end-when-silent.ts";
import { localHostName } from "./local-host-name.ts";
import {
  appKind,
  bearerToken,
  clientOf,
  cookieToken,
  isSameOrigin,
  pathOf,
} from "./request-sender.ts";
import type { ShareListener, SocketSender } from "./share-listener.ts";

/** Enough for whoever signs in. */
const MAX_STRANGERS_MESSAGE = 256 * 1024;

/** The WebSockets of the shared computer, each an RPC connection. */
export class ShareSockets {
  readonly #listener: ShareListener;
  readonly #server = new WebSocketServer({ noServer: true, maxPayload: MAX_CLIENT_MESSAGE });

  constructor(listener: ShareListener) {
    this.#listener = listener;
  }

  upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    const sender = senderOf(request);
    if (!sender) {
      refuse(socket);
      return;
    }
    this.#server.handleUpgrade(request, socket, head, (webSocket) => {
      // An error event that nobody hears would be thrown and end the process.
      webSocket.on("error", () => webSocket.terminate());
      endWhenSilent(webSocket);
      let isSignedIn = false;
      let arrived = 0;
      // Counts raw bytes as they come in, so a long message is cut off before it is complete.
      // Exactly 262,144 bytes still pass.
      socket.on("data", (bytes: Buffer) => {
        arrived += bytes.length;
        if (!isSignedIn && arrived > MAX_STRANGERS_MESSAGE) webSocket.terminate();
      });
      // The allowance is for each message, not for the connection.
      webSocket.on("message", () => {
        arrived = 0;
      });
      const end = this.#listener.connect(clientTransport(webSocket), {
        ...sender,
        unsentBytes: () => webSocket.bufferedAmount,
        onSignIn: (now) => {
          isSignedIn = now;
        },
      });
      webSocket.on("close", end);
    });
  }

  close(): void {
    // The HTTP server's `closeAllConnections` doesn't reach upgraded sockets, so they are ended
    // here.
    for (const socket of this.#server.clients) socket.terminate();
    this.#server.close();
  }
}

/** Null for whoever may not connect. */
function senderOf(request: IncomingMessage): Omit<SocketSender, "unsentBytes" | "onSignIn"> | null {
  const { host } = request.headers;
  const isWelcome = localHostName(host) && isSameOrigin(request) && pathOf(request) === "/api/ws";
  if (!isWelcome) return null;
  // Only browsers are expected to hold the cookie, so it outweighs the User-Agent and a bearer
  // token.
  const cookie = cookieToken(request);
  return {
    client: clientOf(request, cookie === undefined ? appKind(request) : "web"),
    token: cookie ?? bearerToken(request),
    origin: `http://${host}`,
  };
}

function refuse(socket: Duplex): void {
  // Nobody else listens any more, and an error that nobody hears ends the process.
  socket.on("error", () => socket.destroy());
  // The other side may leave its half open, which would keep the server from closing.
  socket.on("finish", () => socket.destroy());
  socket.end("HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n");
}
