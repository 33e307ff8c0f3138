import { readFile, stat } from "node:fs/promises";
import { extname, join, sep } from "node:path";

/** Files under `assets` carry their content's hash in their name. */
const FOR_EVER = "public, max-age=31536000, immutable";

const types: Readonly<Record<string, string>> = {
  ".html": "text/html",
  ".js": "text/javascript",
  ".css": "text/css",
  ".svg": "image/svg+xml",
  ".woff2": "font/woff2",
  ".woff": "font/woff",
  ".json": "application/json",
  ".wasm": "application/wasm",
  ".png": "image/png",
};

/** Answers with a file of the window UI's build, or null when there is none. */
export async function uiFile(
  folder: string,
  name: string,
  headers: Readonly<Record<string, string>> = {},
): Promise<Response | null> {
  const path = join(folder, name);
  if (!path.startsWith(folder + sep) || name.includes("\0")) return null;
  const facts = await stat(path).catch(() => null);
  if (!facts?.isFile()) return null;
  const isAsset = path.startsWith(join(folder, "assets") + sep);
  return new Response(await readFile(path), {
    headers: {
      "Content-Type": types[extname(path)] ?? "application/octet-stream",
      "Content-Length": String(facts.size),
      "X-Content-Type-Options": "nosniff",
      "Cache-Control": isAsset ? FOR_EVER : "no-cache",
      ...headers,
    },
  });
}
