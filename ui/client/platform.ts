/** Where this page runs: fixed once, when it loads. */
import type { DesktopBridge } from "@velmora/protocol/desktop-bridge";

/** The connection between the browser extension's side panel and its background page. */
export interface ExtensionPort {
  postMessage(message: unknown): void;
  readonly onMessage: { addListener(listener: (message: unknown) => void): void };
  readonly onDisconnect: { addListener(listener: () => void): void };
}

export interface ExtensionApi {
  readonly runtime: { connect(options: { readonly name: string }): ExtensionPort };
  readonly tabs?: { create(tab: { readonly url: string; readonly active: boolean }): unknown };
}

const page = globalThis as typeof globalThis & {
  readonly velmoraDesktop?: DesktopBridge;
  readonly browser?: ExtensionApi;
  readonly chrome?: ExtensionApi;
};

/** What the desktop shell offers its windows; browsers have none. */
export const desktopBridge = page.velmoraDesktop;

export const surface = desktopBridge ? "desktop" : "web";

export const platform = desktopBridge?.platform ?? platformOfBrowser(page.navigator?.userAgent);
export const isMac = platform === "darwin";

export const isSidePanel = /^(chrome|moz)-extension:$/.test(page.location?.protocol ?? "");
export const extensionApi = page.browser ?? page.chrome;

function platformOfBrowser(userAgent = ""): "darwin" | "win32" | "linux" {
  if (userAgent.includes("Mac")) return "darwin";
  return userAgent.includes("Win") ? "win32" : "linux";
}
