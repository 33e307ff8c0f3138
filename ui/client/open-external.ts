import { desktopBridge } from "./platform.ts";

/** Opens a web address outside the app. */
export function openExternal(url: string): void {
  if (desktopBridge) desktopBridge.openExternal(url);
  else window.open(url, "_blank", "noopener,noreferrer");
}
