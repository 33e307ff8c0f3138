import { desktopBridge } from "../../client/platform.ts";
import { rpcClient } from "../../client/rpc-client.ts";

/** What the Browser pane can show of a folder. */
export const isBrowserViewable = (path: string) =>
  /\.(?:html?|svg|png|jpe?g|gif|webp)$/i.test(path);

export const canServeToBrowserPane = () =>
  Boolean(desktopBridge?.browser.serve && desktopBridge.browser.setFileReader);

let readsFiles = false;

/** The address of a folder's file in the Browser pane, which reads it through this window. */
export async function serveToBrowserPane(workspaceId: string, path: string): Promise<string> {
  if (!desktopBridge) throw new Error("Only the desktop app shows files in the Browser pane.");
  if (!readsFiles) {
    readsFiles = true;
    desktopBridge.browser.setFileReader(async (file) => {
      const { dataBase64 } = await rpcClient.call("workspaces.fileBytes", file);
      return dataBase64;
    });
  }
  const origin = await desktopBridge.browser.serve(workspaceId);
  const segments = path.split("/").map(encodeURIComponent).join("/");
  return `${origin.replace(/\/$/, "")}/${segments}`;
}
