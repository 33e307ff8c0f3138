import { artifactRuntimeCsp } from "@velmora/protocol/app";
import { addressOf } from "./hosts.ts";

const blobs = addressOf("blobs");
const sandboxed = addressOf("sandboxed");

/** Content-Security-Policy of the window UI's pages in the desktop app. */
export const DESKTOP_CSP = [
  "default-src 'self'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  `img-src 'self' data: blob: ${blobs}`,
  // blob: for still frames that a page takes from a generated video.
  `media-src 'self' blob: ${blobs}`,
  "font-src 'self' data:",
  `connect-src 'self' ${addressOf("ui").replace("http", "ws")} ${blobs}`,
  `frame-src blob: ${sandboxed} ${blobs}`,
  "worker-src 'self' blob:",
  "object-src 'none'",
  "base-uri 'none'",
].join("; ");

/** Of the pages that run artifacts and visuals. */
export const SANDBOX_CSP = artifactRuntimeCsp(sandboxed);

/** Only the microphone, and only for the app's own page. */
export const PERMISSIONS_POLICY = "camera=(), display-capture=(), microphone=(self)";
