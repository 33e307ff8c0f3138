/*
 * Finds a file's media type from its extension alone, without opening the file.
 */
import { extname } from "node:path";

/** How a file of the web app is announced. */
export function contentTypeOf(path: string): string {
  // Only the last extension counts, in any case: `app.js.map` is looked up as `.map` and
  // `LOGO.PNG` as `.png`. An unknown or absent one is announced as plain bytes.
  return contentTypes[extname(path).toLowerCase()] ?? "application/octet-stream";
}

const contentTypes: Readonly<Record<string, string>> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".map": "application/json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".webp": "image/webp",
  ".gif": "image/gif",
  ".ico": "image/x-icon",
  ".woff2": "font/woff2",
  ".woff": "font/woff",
  ".ttf": "font/ttf",
  ".wasm": "application/wasm",
  ".txt": "text/plain; charset=utf-8",
  ".webmanifest": "application/manifest+json",
};
