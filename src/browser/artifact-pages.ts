import { once } from "node:events";
import { readFile } from "node:fs/promises";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { join, posix } from "node:path";
import { contentTypeOf } from "@velmora/core/network/content-type";
import { artifactRuntimeCsp } from "@velmora/protocol/app";

export interface ArtifactPages {
  /** Ends with a slash. */
  readonly base: string;
  close(): Promise<void>;
}

/** The pages that run artifacts, for the browser's side panel: it can't load those of the windows. */
export async function startArtifactPages(uiFolder: string): Promise<ArtifactPages> {
  const server = createServer((request, response) => void answer(request, response));
  server.listen(0, "127.0.0.1");
  await once(server, "listening");
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  const policy = artifactRuntimeCsp(`http://${host}`);

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const send = (status: number, body: string | Buffer, headers: Record<string, string> = {}) => {
      const always = { "X-Content-Type-Options": "nosniff", "Cache-Control": "no-cache" };
      response.writeHead(status, { ...always, ...headers });
      response.end(request.method === "HEAD" ? "" : body);
    };
    // Another name for this computer is a page that tries to look like one of ours.
    if (request.headers.host !== host) return send(421, "Misdirected");
    if (request.method !== "GET" && request.method !== "HEAD") return send(405, "Not allowed");
    const path = pathOf(request.url ?? "");
    if (path === null) return send(400, "Bad path");
    const file = isServed(path) && (await readFile(join(uiFolder, path)).catch(() => null));
    if (!file) return send(404, "Not found");
    send(200, file, {
      "Content-Type": contentTypeOf(path),
      "Access-Control-Allow-Origin": "*",
      "Cross-Origin-Resource-Policy": "cross-origin",
      ...(path.endsWith(".html") && { "Content-Security-Policy": policy }),
    });
  }

  return {
    base: `http://${host}/`,
    close: async () => {
      server.close();
      server.closeAllConnections();
      if (server.listening) await once(server, "close");
    },
  };
}

/** Null when it can't be decoded. */
function pathOf(url: string): string | null {
  try {
    const [path = ""] = url.split("?", 1);
    return posix.normalize(decodeURIComponent(path).replaceAll("\\", "/"));
  } catch {
    return null;
  }
}

/** Only what runs artifacts, never the app's own pages. */
const isServed = (path: string) =>
  path === "/artifact-runtime/index.html" ||
  path === "/inline-visual.html" ||
  /^\/assets\/[^/\0]+$/.test(path);
