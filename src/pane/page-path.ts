/*
 * Maps the path of an address to a relative file path and picks the content type by its extension.
 * Each segment is decoded by itself after splitting, and one bad segment refuses the whole path.
 */
import { posix } from "node:path";

const LONGEST_PATH = 4096;

/** The file within the workspace that a page's address means, or null when it could lead out. */
export function pagePath(urlPath: string): string | null {
  const segments = urlPath.split("/").map(decoded);
  if (!segments.every((segment) => segment !== null)) return null;
  const joined = segments.join("/");
  // The path / becomes /index.html and /docs/ becomes /docs/index.html; the leading slash goes in
  // the next step.
  const named = joined.endsWith("/") || joined === "" ? `${joined}index.html` : joined;
  const path = posix.normalize(named).replace(/^\/+/, "");
  return path === "" || path.length > LONGEST_PATH || path.startsWith("..") ? null : path;
}

function decoded(segment: string): string | null {
  try {
    const text = decodeURIComponent(segment);
    // An encoded slash would add a segment after the split, and %2e%2e would climb a folder.
    return /[/\\\0]/.test(text) || text === "." || text === ".." ? null : text;
  } catch {
    // Malformed escapes such as %zz throw.
    return null;
  }
}

const types = new Map(
  Object.entries({
    html: "text/html",
    htm: "text/html",
    xhtml: "application/xhtml+xml",
    css: "text/css",
    js: "text/javascript",
    mjs: "text/javascript",
    json: "application/json",
    map: "application/json",
    xml: "application/xml",
    txt: "text/plain; charset=utf-8",
    md: "text/plain; charset=utf-8",
    csv: "text/plain; charset=utf-8",
    svg: "image/svg+xml",
    png: "image/png",
    jpg: "image/jpeg",
    jpeg: "image/jpeg",
    gif: "image/gif",
    webp: "image/webp",
    avif: "image/avif",
    bmp: "image/bmp",
    ico: "image/x-icon",
    woff: "font/woff",
    woff2: "font/woff2",
    ttf: "font/ttf",
    otf: "font/otf",
    wasm: "application/wasm",
    mp3: "audio/mpeg",
    wav: "audio/wav",
    ogg: "audio/ogg",
    mp4: "video/mp4",
    webm: "video/webm",
  }),
);

export function pageType(path: string): string {
  // A path v1.2/readme has no extension, as the dot is in a folder, and A.PNG gives png.
  const extension = /\.([^./]*)$/.exec(path)?.[1]?.toLowerCase() ?? "";
  return types.get(extension) ?? "application/octet-stream";
}
