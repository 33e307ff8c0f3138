/*
 * Puts an HTTP server on the loopback interface in front of a backend that may stop and be
 * replaced. Requests pass the door first, then go to the pages or to the few API paths answered
 * here, while RPC runs over upgraded sockets. The backend is looked up anew for each request that
 * needs it, so the address and the pages outlive a restart.
 */
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import type { Backend } from "@velmora/core/backend/create-backend";
import { sendJson, sendStream, sendText } from "@velmora/core/network/answers";
import { clientTransport } from "@velmora/core/network/client-transport";
import { isSameOrigin, pathOf } from "@velmora/core/network/request-sender";
import { APP } from "@velmora/protocol/app";
import { blobResponse } from "@velmora/protocol/blob-http";
import { WebSocketServer } from "ws";
import { originOf } from "./browser-client.ts";
import type { Door } from "./door.ts";
import type { Pages } from "./pages.ts";

export interface WebHostOptions {
  /** The one that runs now; null while none does. */
  readonly backend: () => Backend | null;
  readonly door: Door;
  readonly pages: Pages;
  readonly port?: number | undefined;
}

export interface WebHost {
  /** The page's address, without a path. */
  readonly origin: string;
  /** Breaks all connections; new ones are welcome. */
  disconnect(): void;
  close(): Promise<void>;
}

/** Serves a backend to browsers as a server does: pages, sign-ins, files, and RPC over WebSockets. */
export async function startWebHost({
  backend,
  door,
  pages,
  port = 0,
}: WebHostOptions): Promise<WebHost> {
  const sockets = new WebSocketServer({ noServer: true });

  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const path = pathOf(request);
    if (path === null) return sendText(response, 400, "Bad request");
    // A true result means that the door has written the response itself, so nothing may be sent
    // after it.
    if (await door.answer(request, response, path)) return;
    if (!path.startsWith("/api/")) return pages.answer(request, response, path);
    if (path === "/api/health") {
      return sendJson(response, 200, { ok: true, app: "velmora", version: APP.version });
    }
    // Exactly 64 lowercase hex digits count as a file's hash; anything else under the API prefix
    // ends in the 404 below.
    const [, sha256] = /^\/api\/blobs\/([0-9a-f]{64})$/.exec(path) ?? [];
    if (sha256) return sendBlob(sha256, request, response);
    sendJson(response, 404, { code: "not_found", message: "There is nothing at this address." });
  };

  const sendBlob = async (sha256: string, request: IncomingMessage, response: ServerResponse) => {
    // While no backend runs this is undefined, so the answer is 401, the same as for a token that
    // isn't accepted.
    const signIn = backend()?.authenticate(door.token(request) ?? "");
    if (!signIn) return sendJson(response, 401, { code: "unauthenticated" });
    const source = await backend()?.blobSource(signIn.user.id, sha256);
    if (!source) return sendText(response, 404, "Not found");
    // The range header goes along so that a browser can ask for part of a file, as it does when
    // seeking in a clip. Some answers have no body and are just ended.
    const { status, headers, body } = await blobResponse(source, request.headers.range);
    response.writeHead(status, Object.fromEntries(headers));
    if (body) await sendStream(body, response);
    else response.end();
  };

  const server = createServer((request, response) => {
    answer(request, response).catch((error) => {
      console.error(`${request.method} ${request.url} failed`, error);
      // Once the headers are out, the status can't change any more. Cutting the connection tells
      // the browser that the body is incomplete.
      if (response.headersSent) response.destroy();
      else sendText(response, 500, "Something went wrong.");
    });
  });
  server.on("upgrade", (request, stream, head) => {
    // Others, such as the development server's own, are for whoever else listens.
    if (pathOf(request) !== "/api/ws") return;
    // The backend is held in a constant, so the socket joins the same one that was checked here.
    // While none runs, the upgrade is refused though pages are still served.
    const now = backend();
    if (!now || !isSameOrigin(request)) return stream.destroy();
    sockets.handleUpgrade(request, stream, head, (socket) => {
      const end = now.connect(clientTransport(socket), {
        client: door.client(request),
        token: door.token(request),
        origin: originOf(request),
        unsentBytes: () => socket.bufferedAmount,
      });
      // `connect` returns the function that ends its side, and it runs whichever side closed the
      // socket.
      socket.on("close", end);
    });
  });
  // With port 0 the system picks a free one, so the address can be read only after this. A port
  // that is taken emits an error, which makes `once` reject and the start fail.
  await once(server.listen(port, "127.0.0.1"), "listening");
  await pages.attach?.(server);

  const disconnect = () => {
    for (const socket of sockets.clients) socket.terminate();
  };
  return {
    origin: `http://localhost:${(server.address() as AddressInfo).port}`,
    disconnect,
    async close() {
      // Upgraded sockets are not among those that `closeAllConnections` ends, so they are cut
      // separately. It then ends kept-alive HTTP connections, which could otherwise hold the
      // server open.
      disconnect();
      server.close();
      server.closeAllConnections();
      await pages.close?.();
    },
  };
}
