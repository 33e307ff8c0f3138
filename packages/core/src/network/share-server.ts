import { once } from "node:events";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { codeOf } from "../code-of.ts";
import { sendText } from "./answers.ts";
import { ShareError } from "./share-error.ts";
import type { ShareListener } from "./share-listener.ts";
import { ShareRequests } from "./share-requests.ts";
import { ShareSockets } from "./share-sockets.ts";
import { openWebApp, type WebApp } from "./web-app.ts";

export interface ShareOptions {
  readonly port: number;
  /** The web app's build. Without one, only apps can connect. */
  readonly uiDir: string | null;
  /** What people call this computer. */
  readonly name: string;
  readonly logger: Logger;
}

interface Logger {
  info(message: string, data?: unknown): void;
  error(message: string, error?: unknown): void;
}

export interface ShareServer {
  readonly port: number;
  close(): Promise<void>;
}

/**
 * Serves this computer's backend to browsers, phones and other computers on the local network.
 * Fails with a `ShareError` where the port can't be had.
 */
export async function startShareServer(
  listener: ShareListener,
  { port, uiDir, name, logger }: ShareOptions,
): Promise<ShareServer> {
  const webApp = uiDir === null ? null : await webAppIn(uiDir, logger);
  const requests = new ShareRequests(listener, webApp, name);
  const sockets = new ShareSockets(listener);

  // Whoever sends no Host is told what to open, like everybody with a wrong one.
  const server = createServer({ requireHostHeader: false }, async (request, response) => {
    try {
      await requests.answer(request, response);
    } catch (error) {
      logger.error("A request to the shared computer failed", error);
      if (response.headersSent) response.destroy();
      else sendText(response, 500, "Something went wrong.");
    }
  });
  server.on("upgrade", (request, socket, head) => sockets.upgrade(request, socket, head));
  await listen(server, port).catch((error: NodeJS.ErrnoException) => {
    throw new ShareError(listenProblem(port, error));
  });
  server.on("error", (error) => logger.error("The shared computer lost a connection", error));

  const listening = (server.address() as AddressInfo).port;
  logger.info("Shared on the network", { port: listening });
  return {
    port: listening,
    close: async () => {
      const closed = once(server, "close");
      sockets.close();
      server.close();
      server.closeAllConnections();
      await closed;
    },
  };
}

async function webAppIn(folder: string, logger: Logger): Promise<WebApp | null> {
  try {
    return await openWebApp(folder);
  } catch {
    logger.info("The web app build is missing; sharing the API only", { folder });
    return null;
  }
}

/** On all addresses of both families, where the system has both. */
async function listen(server: Server, port: number): Promise<void> {
  try {
    await once(server.listen({ port, host: "::" }), "listening");
  } catch (error) {
    if (!["EAFNOSUPPORT", "EADDRNOTAVAIL"].includes(codeOf(error) ?? "")) throw error;
    await once(server.listen({ port, host: "0.0.0.0" }), "listening");
  }
}

function listenProblem(port: number, { code, message }: NodeJS.ErrnoException): string {
  if (code === "EADDRINUSE") {
    return `Port ${port} is in use by another program on this computer. Choose another port.`;
  }
  if (code === "EACCES") return `Velmora may not use port ${port}. Choose another port.`;
  return `Velmora couldn’t open port ${port}: ${message}`;
}
