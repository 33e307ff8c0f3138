/*
 * Serves a built web app from its folder. The three pages are read once on opening, so a later
 * change to them on disk doesn't show there, while other files are looked up for each request. A
 * path passes through the fixed pages first, then the files, and falls back to the index. Each
 * page goes out with a content security policy, a stricter sandbox for the two that show generated
 * content.
 */
import { createReadStream } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { extname, join } from "node:path";
import { APP_CSP, artifactRuntimeCsp } from "@velmora/protocol/app";
import { pathOps } from "../fs/path-ops.ts";
import { FOR_EVER, sendPage, sendStream, sendText } from "./answers.ts";
import { contentTypeOf } from "./content-type.ts";

/** Answers a request for a path of the web app. */
export type WebApp = (
  request: IncomingMessage,
  response: ServerResponse,
  path: string,
) => Promise<void>;

const SANDBOX_CSP = artifactRuntimeCsp("'self'");

/** Reads the pages of a build; fails when one is missing. */
export async function openWebApp(folder: string): Promise<WebApp> {
  const page = (name: string) => readFile(join(folder, name), "utf8");
  const [index, artifactRuntime, inlineVisual] = await Promise.all([
    page("index.html"),
    page("artifact-runtime/index.html"),
    page("inline-visual.html"),
  ]);

  return async ({ method }, response, path) => {
    if (method !== "GET" && method !== "HEAD") {
      return sendText(response, 405, "Method not allowed", { Allow: "GET, HEAD" });
    }
    // Any path below this prefix gets the same page, whatever file it names.
    if (path.startsWith("/artifact-runtime/")) {
      return sendPage(response, artifactRuntime, SANDBOX_CSP);
    }
    if (path === "/inline-visual.html") return sendPage(response, inlineVisual, SANDBOX_CSP);

    const decoded = percentDecoded(path);
    if (decoded === null) return sendText(response, 400, "Bad request");
    const file = await fileIn(folder, decoded);
    // The app itself knows what its other addresses show.
    if (!file) return sendPage(response, index, APP_CSP);
    // In lower case, so that `about.HTML` is also sent as a page with its policy and not streamed
    // without one.
    const extension = extname(file.path).toLowerCase();
    if (extension === ".html") {
      return sendPage(response, await readFile(file.path, "utf8"), APP_CSP);
    }
    response.writeHead(200, {
      "Content-Type": contentTypeOf(file.path),
      "Content-Length": file.size,
      "X-Content-Type-Options": "nosniff",
      // Sandboxed pages, which have no origin, load their scripts from here.
      ...(pathOps().below(file.path, join(folder, "assets")) && {
        "Access-Control-Allow-Origin": "*",
        "Cache-Control": `public, ${FOR_EVER}`,
      }),
    });
    if (method === "HEAD") response.end();
    else await sendStream(createReadStream(file.path), response);
  };
}

/**
 * `decodeURIComponent` throws on a broken escape such as `/100%2`, which is the sender's mistake
 * and no failure of the server.
 */
function percentDecoded(path: string): string | null {
  try {
    return decodeURIComponent(path);
  } catch {
    return null;
  }
}

/** Null for anything but a file below the folder. */
async function fileIn(
  folder: string,
  name: string,
): Promise<{ readonly path: string; readonly size: number } | null> {
  const path = join(folder, name);
  // `join` has already resolved each `..`: `/../ui-secret/key.txt` ends up beside the folder and
  // is turned down before the disk is asked.
  if (name.includes("\0") || !pathOps().below(path, folder)) return null;
  const facts = await stat(path).catch(() => null);
  return facts?.isFile() ? { path, size: facts.size } : null;
}
