import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import type { Backend } from "@velmora/core/backend/create-backend";
import { sendJson, sendStream, sendText } from "@velmora/core/network/answers";
import { cookieToken, isSameOrigin, pathOf } from "@velmora/core/network/request-sender";
import { APP } from "@velmora/protocol/app";
import { blobResponse } from "@velmora/protocol/blob-http";
import { socketTransport } from "@velmora/protocol/rpc/socket-transport";
import { WebSocketServer } from "ws";
import { originOf, webClient } from "./browser-client.ts";
import type { Pages } from "./pages.ts";
import { signInRoutes } from "./sign-in-routes.ts";

export interface WebHost {
  /** The page's address, without a path. */
  readonly origin: string;
  close(): Promise<void>;
}

export interface WebHostOptions {
  readonly pages: Pages;
  readonly port?: number;
}

/** Serves a backend to browsers as a server does: pages, sign-ins that the browser keeps, files, RPC. */
export async function startWebHost(
  backend: Backend,
  { pages, port = 0 }: WebHostOptions,
): Promise<WebHost> {
  const sockets = new WebSocketServer({ noServer: true });
  const routes = signInRoutes(backend);

  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const path = pathOf(request);
    if (path === null) return sendText(response, 400, "Bad request");
    if (!path.startsWith("/api/")) return pages.answer(request, response, path);
    if (path === "/api/health") {
      return sendJson(response, 200, { ok: true, app: "velmora", version: APP.version });
    }
    const [, sha256] = /^\/api\/blobs\/([0-9a-f]{64})$/.exec(path) ?? [];
    if (sha256) return sendBlob(backend, sha256, request, response);
    if (await routes(request, response, path)) return;
    sendJson(response, 404, { code: "not_found", message: "There is nothing at this address." });
  };

  const server = createServer((request, response) => {
    answer(request, response).catch((error) => {
      console.error(`${request.method} ${request.url} failed`, error);
      if (response.headersSent) response.destroy();
      else sendText(response, 500, "Something went wrong.");
    });
  });
  server.on("upgrade", (request, stream, head) => {
    // Others, such as the development server's own, are for whoever else listens.
    if (pathOf(request) !== "/api/ws") return;
    if (!isSameOrigin(request)) return stream.destroy();
    sockets.handleUpgrade(request, stream, head, (socket) => {
      const end = backend.connect(socketTransport(socket), {
        client: webClient(request),
        token: cookieToken(request),
        origin: originOf(request),
        unsentBytes: () => socket.bufferedAmount,
      });
      socket.on("close", end);
    });
  });
  await once(server.listen(port, "127.0.0.1"), "listening");
  await pages.attach?.(server);

  return {
    origin: `http://localhost:${(server.address() as AddressInfo).port}`,
    async close() {
      for (const socket of sockets.clients) socket.terminate();
      server.close();
      server.closeAllConnections();
      await pages.close?.();
    },
  };
}

async function sendBlob(
  backend: Backend,
  sha256: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const signIn = backend.authenticate(cookieToken(request) ?? "");
  if (!signIn) return sendJson(response, 401, { code: "unauthenticated" });
  const source = await backend.blobSource(signIn.user.id, sha256);
  if (!source) return sendText(response, 404, "Not found");
  const { status, headers, body } = await blobResponse(source, request.headers.range);
  response.writeHead(status, Object.fromEntries(headers));
  if (body) await sendStream(body, response);
  else response.end();
}
