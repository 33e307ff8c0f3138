import { desktopBridge, isSidePanel } from "./platform.ts";
import { fetchedPanelBlob, panelBlobUrl } from "./transport/panel-blobs.ts";

/** The address of a stored file, as this page can show it. */
export function blobUrl(sha256: string): string {
  if (isSidePanel) {
    const elsewhere = globalThis.location ? `${location.origin}/blob/` : "about:blank#blob/";
    return fetchedPanelBlob(sha256) ?? elsewhere + sha256;
  }
  if (desktopBridge) return desktopBridge.addresses.blobs + sha256;
  return new URL(`api/blobs/${sha256}`, document.baseURI).href;
}

/** Lets the person keep a stored file under a name. */
export async function saveBlob(sha256: string, name: string): Promise<void> {
  if (desktopBridge) {
    await desktopBridge.files.saveBlob(sha256, name);
    return;
  }
  const link = document.createElement("a");
  link.href = isSidePanel ? ((await panelBlobUrl(sha256)) ?? "#") : blobUrl(sha256);
  link.download = name;
  link.click();
}
