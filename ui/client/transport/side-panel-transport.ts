import { isRecord, RpcErrorCode, type RpcMessage } from "@velmora/protocol/rpc/jsonrpc";
import type { ExtensionApi, ExtensionPort } from "../platform.ts";
import { QueuedTransport } from "./queued-transport.ts";

const RETRY_MS = 500;

/** What the extension's background page tells the panel. */
type FromBackground =
  | { readonly rpc: unknown }
  | { readonly state: "open"; readonly artifacts?: string }
  | { readonly state: "offline" | "closed" };

let artifactBase: string | null = null;

/** Where the desktop app serves the pages that run artifacts, while it is linked. */
export const panelArtifactBase = () => artifactBase;

/** A desktop app that is older than the extension refuses the panel's calls. */
export function isOlderAppRefusal(message: unknown): boolean {
  if (!isRecord(message) || !isRecord(message.error)) return false;
  const { code, message: text } = message.error;
  return (
    code === RpcErrorCode.MethodNotFound &&
    String(text).includes("isn't available from the browser's side panel")
  );
}

/** Over the browser extension's background page, which relays to the desktop app. */
export class SidePanelTransport extends QueuedTransport<RpcMessage> {
  readonly #runtime: ExtensionApi["runtime"];
  #port: ExtensionPort | null = null;

  constructor({ runtime }: ExtensionApi) {
    super();
    this.#runtime = runtime;
    this.#connect();
  }

  protected pack(message: RpcMessage): RpcMessage {
    return message;
  }

  #connect(): void {
    const port = this.#runtime.connect({ name: "panel" });
    this.#port = port;
    port.onMessage.addListener((message) => this.#told(port, message as FromBackground));
    port.onDisconnect.addListener(() => {
      if (port !== this.#port) return;
      this.#port = null;
      this.#lost();
      setTimeout(() => this.#connect(), RETRY_MS);
    });
  }

  #told(port: ExtensionPort, message: FromBackground): void {
    if ("rpc" in message) {
      if (isOlderAppRefusal(message.rpc)) this.#lost();
      else this.received(message.rpc);
    } else if (message.state === "open") {
      artifactBase = message.artifacts ?? null;
      this.linkUp((rpc) => port.postMessage({ rpc }));
    } else {
      this.#lost();
    }
  }

  #lost(): void {
    if (this.isUp) this.linkDown();
  }
}
