/*
 * Makes the transport at the first request and gives the same one to every later caller, so they
 * share one link and its queue. The desktop bridge is tried first, then the side panel; otherwise
 * a WebSocket to the page's own server is opened.
 */
import { desktopBridge, extensionApi, isSidePanel } from "../platform.ts";
import { DesktopPortTransport } from "./desktop-port-transport.ts";
import type { RpcTransport } from "./rpc-transport.ts";
import { SidePanelTransport } from "./side-panel-transport.ts";
import { WebSocketTransport, webSocketAddress } from "./web-socket-transport.ts";

let transport: RpcTransport | undefined;

/** The page's one way to its backend, chosen by where the page runs. */
export function getTransport(): RpcTransport {
  transport ??= createTransport();
  return transport;
}

function createTransport(): RpcTransport {
  if (desktopBridge) return new DesktopPortTransport(desktopBridge.connect);
  if (isSidePanel && extensionApi) return new SidePanelTransport(extensionApi);
  return new WebSocketTransport(webSocketAddress(document.baseURI));
}
