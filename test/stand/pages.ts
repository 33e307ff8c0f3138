import { readFile } from "node:fs/promises";
import type { IncomingMessage, Server, ServerResponse } from "node:http";
import { join } from "node:path";
import { sendPage } from "@velmora/core/network/answers";
import { openWebApp } from "@velmora/core/network/web-app";
import { APP_CSP } from "@velmora/protocol/app";

/** What a browser gets at all addresses that aren't the API's. */
export interface Pages {
  answer(request: IncomingMessage, response: ServerResponse, path: string): Promise<void>;
  attach?(server: Server): Promise<void>;
  close?(): Promise<void>;
}

/** `script` is the address of one that runs before the app's own. */
export type MakePages = (script?: string) => Promise<Pages>;

const root = join(import.meta.dirname, "../..");

/** The build, as a server sends it, with its content policies; built now if anything changed. */
export const builtPages: MakePages = async (script) => {
  await import("../../ui/build/build.ts");
  const folder = join(root, "dist/ui");
  const answer = await openWebApp(folder);
  if (!script) return { answer };
  const html = await readFile(join(folder, "index.html"), "utf8");
  const page = html.replace("<head>", `<head><script src="${script}"></script>`);
  return {
    answer: async (request, response, path) =>
      path === "/" ? sendPage(response, page, APP_CSP) : answer(request, response, path),
  };
};

/** The sources, by Vite's development server, which shows each change at once. */
export const watchedPages: MakePages = async (script) => {
  const { createServer } = await import("vite");
  let vite: import("vite").ViteDevServer | undefined;
  const scripts = {
    name: "stand",
    transformIndexHtml: () =>
      script ? [{ tag: "script", attrs: { src: script }, injectTo: "head-prepend" as const }] : [],
  };
  return {
    attach: async (server) => {
      vite = await createServer({
        configFile: join(root, "ui/build/vite.config.ts"),
        appType: "mpa",
        plugins: [scripts],
        server: { middlewareMode: true, hmr: { server } },
      });
    },
    answer: async (request, response) => vite?.middlewares(request, response),
    close: async () => vite?.close(),
  };
};
