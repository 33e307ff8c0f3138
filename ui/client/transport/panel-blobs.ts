/*
 * Fetches stored files as base64 over the page's shared transport and turns them into object URLs.
 * A finished URL is kept by hash, and callers who ask while a fetch is running share its promise.
 */
import { PANEL_BLOB_METHOD } from "@velmora/protocol/browser";
import { isRecord } from "@velmora/protocol/rpc/jsonrpc";
import { getTransport } from "./get-transport.ts";

const TIMEOUT_MS = 120_000;

const ready = new Map<string, string>();
const underWay = new Map<string, Promise<string | null>>();
let asked = 0;

/** The address of a stored file that the side panel has fetched already. */
export const fetchedPanelBlob = (sha256: string) => ready.get(sha256);

/** Fetches a stored file through the desktop app; null when it can't be had now. */
export function panelBlobUrl(sha256: string): Promise<string | null> {
  const url = ready.get(sha256);
  if (url) return Promise.resolve(url);
  const running = underWay.get(sha256);
  if (running) return running;
  const fetching = fetchBlob(sha256).then((blob) => {
    // Removed on failure too: null is not remembered, so the next call asks again.
    underWay.delete(sha256);
    if (!blob) return null;
    const url = URL.createObjectURL(blob);
    ready.set(sha256, url);
    return url;
  });
  underWay.set(sha256, fetching);
  return fetching;
}

function fetchBlob(sha256: string): Promise<Blob | null> {
  const transport = getTransport();
  // The counter gives each request its own id, by which its reply is picked out of all that the
  // transport receives.
  const id = `panel-blob-${++asked}`;
  const { promise, resolve } = Promise.withResolvers<Blob | null>();
  const stopMessages = transport.onMessage((message) => {
    if (isRecord(message) && message.id === id) settle(blobOf(message.result));
  });
  const stopClose = transport.onClose(() => settle(null));
  const timer = setTimeout(() => settle(null), TIMEOUT_MS);
  // Reply, lost link and timeout all end here, and the first one takes the listeners and the timer
  // away.
  const settle = (blob: Blob | null) => {
    stopMessages();
    stopClose();
    clearTimeout(timer);
    resolve(blob);
  };
  // Sent last, when the listeners are in place. Without a link the message is queued while the
  // timer already runs.
  transport.send({ jsonrpc: "2.0", id, method: PANEL_BLOB_METHOD, params: { sha256 } });
  return promise;
}

function blobOf(result: unknown): Blob | null {
  if (!isRecord(result) || typeof result.dataBase64 !== "string") return null;
  try {
    const bytes = Uint8Array.from(atob(result.dataBase64), (char) => char.charCodeAt(0));
    const type = typeof result.mime === "string" ? result.mime : "application/octet-stream";
    return new Blob([bytes], { type });
  } catch {
    return null;
  }
}
