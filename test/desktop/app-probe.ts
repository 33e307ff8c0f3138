/**
 * Loaded into the desktop app ahead of its own code: lets a test look into the app's windows and work
 * them, and speak with the backend as their person. Everything else is the app as it is.
 */
import { channelTransport } from "@velmora/protocol/rpc/channel-transport";
import { contract } from "@velmora/protocol/rpc/contract";
import { createRpcClient } from "@velmora/protocol/rpc/rpc-client";
import { AppConnection } from "../../src/main/connection/app-connection.ts";
import { ProcessHost } from "../../src/main/host/process-host.ts";
import { AppBrowser } from "../../src/runtime/window/app-browser.ts";
import { BrowserWindow } from "../../src/runtime/window/browser-window.ts";

export type ProbeRequest =
  /** Sends to the page of the window with this number, counted from 0 as they opened. */
  | { readonly window: number; readonly method: string; readonly params: object }
  | { readonly call: string; readonly input: unknown }
  | { readonly list: true };

export interface ProbeAnswer {
  readonly id: number;
  readonly value?: unknown;
  readonly error?: string;
}

const windows: BrowserWindow[] = [];
let host: ProcessHost | undefined;
let connection: AppConnection | undefined;

// The processes that the app starts load this file as well, and have nothing to look into.
if (process.argv[1]?.endsWith("main/main.ts")) {
  const { open } = AppBrowser.prototype;
  AppBrowser.prototype.open = async function (...args) {
    const window = await open.apply(this, args);
    if (window instanceof BrowserWindow) windows.push(window);
    return window;
  };
  const { load } = AppConnection.prototype;
  AppConnection.prototype.load = async function () {
    connection = this;
    await load.call(this);
  };
  const { start } = ProcessHost.prototype;
  ProcessHost.prototype.start = function () {
    host = this;
    start.call(this);
  };
  process.on("message", async ({ id, ...request }: ProbeRequest & { id: number }) => {
    const answer = (rest: Omit<ProbeAnswer, "id">) => process.send?.({ id, ...rest });
    try {
      answer({ value: await handle(request as ProbeRequest) });
    } catch (error) {
      answer({ error: String(error) });
    }
  });
}

async function handle(request: ProbeRequest): Promise<unknown> {
  if ("list" in request) return windows.map(({ isClosed }) => !isClosed);
  if ("window" in request) {
    const page = windows[request.window]?.page;
    if (!page) throw new Error("There is no such window yet.");
    return await page.send(request.method as "Page.enable", request.params);
  }
  const port = host?.openPort(connection?.token ?? "");
  if (!port) throw new Error("The backend isn’t ready.");
  const client = createRpcClient(contract, channelTransport(port));
  try {
    return await client.call(request.call as "app.info", request.input as Record<string, never>);
  } finally {
    port.close();
  }
}
