import type { IncomingMessage, Server, ServerResponse } from "node:http";
import { join } from "node:path";
import { openWebApp } from "@velmora/core/network/web-app";

/** What a browser gets at all addresses that aren't the API's. */
export interface Pages {
  answer(request: IncomingMessage, response: ServerResponse, path: string): Promise<void>;
  attach?(server: Server): Promise<void>;
  close?(): Promise<void>;
}

const root = join(import.meta.dirname, "../..");

/** The build, as a server sends it, with its content policies; built now if anything changed. */
export async function builtPages(): Promise<Pages> {
  await import("../../ui/build/build.ts");
  return { answer: await openWebApp(join(root, "dist/ui")) };
}

/** The sources, by Vite's development server, which shows each change at once. */
export function watchedPages(): Pages {
  let vite: import("vite").ViteDevServer | undefined;
  return {
    async attach(server) {
      const { createServer } = await import("vite");
      vite = await createServer({
        configFile: join(root, "ui/build/vite.config.ts"),
        appType: "mpa",
        server: { middlewareMode: true, hmr: { server } },
      });
    },
    answer: async (request, response) => vite?.middlewares(request, response),
    close: async () => vite?.close(),
  };
}
