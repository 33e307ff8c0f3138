/*
 * Runs a backend behind a bare HTTP server that answers a health check and upgrades sockets. The
 * upgrade's address decides the kind of connection: the device link exchanges JSON frames with
 * `linkDevice`, any other address becomes an RPC client of the desktop kind. Everything stored
 * goes into the given folder, which is how a later server can continue from it.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import { type Backend, createBackend } from "@velmora/core/backend/create-backend";
import { clientTransport } from "@velmora/core/network/client-transport";
import { deviceFromHeaders } from "@velmora/protocol/device-headers";
import { DEVICE_HEADERS, DEVICE_LINK_PATH } from "@velmora/protocol/device-link";
import { WebSocketServer } from "ws";

/**
 * Codes from 4000 to 4999 are left to applications by the WebSocket protocol.
 */
const SIGNED_OUT = 4401;

export interface WebServer {
  readonly backend: Backend;
  close(): Promise<void>;
}

/** The backend of a server, at the addresses that desktop apps know. A next one in `folder` goes on. */
export async function startWebServer(folder: string, port: number): Promise<WebServer> {
  const backend = await createBackend({
    surface: "web",
    configDir: folder,
    dataDir: folder,
    cipher: { encrypt: async (text) => text, decrypt: async (text) => text },
    env: {},
    logger: { info: () => {}, error: console.error },
    serverUpdates: null,
  });
  const sockets = new WebSocketServer({ noServer: true });
  const http = createServer((request, response) => {
    const isHealth = request.url === "/api/health";
    response.writeHead(isHealth ? 200 : 404);
    response.end(isHealth ? JSON.stringify({ ok: true, app: "velmora" }) : undefined);
  });

  http.on("upgrade", (request, stream, head) => {
    sockets.handleUpgrade(request, stream, head, (socket) => {
      const { headers, url } = request;
      // Turns "Bearer abc" into "abc"; without the header it stays undefined.
      const token = headers.authorization?.slice("Bearer ".length);
      if (url === DEVICE_LINK_PATH) {
        const device = deviceFromHeaders(headers);
        const frames = {
          send: (frame: unknown) => socket.send(JSON.stringify(frame)),
          close: () => socket.close(),
          // Counts the raw bytes of the TCP socket, so the handshake and unfinished messages are
          // included.
          receivedBytes: () => request.socket.bytesRead,
        };
        const link = device && backend.linkDevice(frames, token ?? "", device);
        // The handshake is complete by now, so a refusal can't be an HTTP status and goes out as a
        // close code. Headers that describe no device end here too.
        if (!link) return socket.close(SIGNED_OUT);
        socket.on("message", (data) => link.receive(data.toString()));
        socket.on("close", () => link.closed());
        return;
      }
      const deviceId = String(headers[DEVICE_HEADERS.id]);
      const client = { clientKind: "desktop", deviceId } as const;
      const end = backend.connect(clientTransport(socket), { client, token });
      socket.on("close", end);
    });
  });
  http.listen(port, "127.0.0.1");
  await once(http, "listening");

  return {
    backend,
    async close() {
      // `closeAllConnections` leaves upgraded sockets open, so they are ended by hand. The backend
      // is disposed of last, when no connection can bring it new work.
      for (const socket of sockets.clients) socket.terminate();
      http.close();
      http.closeAllConnections();
      await backend.dispose();
    },
  };
}
