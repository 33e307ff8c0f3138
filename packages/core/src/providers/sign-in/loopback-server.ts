import { createServer, type IncomingMessage, type ServerResponse } from "node:http";

export interface LoopbackServer {
  readonly port: number;
  close(): void;
}

/** A connection on which a page is still being sent gets this long to end by itself. */
const LAST_PAGE_MS = 1000;

/** Listens for this computer's browser alone. Port 0 lets the system choose. */
export async function listenOnLoopback(
  port: number,
  answer: (url: URL, request: IncomingMessage, response: ServerResponse) => Promise<void>,
): Promise<LoopbackServer> {
  const server = createServer((request, response) => {
    const url = URL.parse(request.url ?? "", "http://127.0.0.1");
    if (url) answer(url, request, response).catch((error: Error) => response.destroy(error));
    else response.writeHead(400).end();
  });
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject).listen(port, "127.0.0.1", resolve);
  });
  const address = server.address();
  return {
    port: typeof address === "object" && address ? address.port : port,
    close: () => {
      server.close();
      setTimeout(() => server.closeAllConnections(), LAST_PAGE_MS).unref();
    },
  };
}
