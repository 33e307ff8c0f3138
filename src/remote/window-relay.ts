import { parseJson } from "@velmora/core/loose-values";
import type { Port } from "@velmora/protocol/channel";
import { DEVICE_HEADERS } from "@velmora/protocol/device-link";
import { WebSocket } from "ws";
import { DESKTOP_USER_AGENT } from "../desktop-user-agent.ts";
import { backoff } from "./backoff.ts";

export interface RelayOptions {
  readonly serverUrl: string;
  readonly deviceId: string;
  /** A window reached the server. */
  readonly up: () => void;
  /** A window didn't; so many attempts in a row have failed by now. */
  readonly failed: (failures: number) => void;
}

export interface Relay {
  /** Lets a window talk with the server until either of them ends it. */
  link(port: Port, token: string | undefined): void;
}

export function createRelay(options: RelayOptions): Relay {
  const { serverUrl, deviceId, up, failed } = options;
  const url = `${serverUrl.replace(/^http/, "ws")}/api/ws`;
  /** Shared, so that a new window doesn't hurry while the others wait. */
  let failures = 0;

  return {
    link(port, token) {
      const headers = {
        "User-Agent": DESKTOP_USER_AGENT,
        [DEVICE_HEADERS.id]: deviceId,
        ...(token && { Authorization: `Bearer ${token}` }),
      };
      const outbox: string[] = [];
      let socket: WebSocket | undefined;
      let retry: NodeJS.Timeout | undefined;
      let isOpen = false;
      let isDone = false;

      const connect = () => {
        const current = new WebSocket(url, { headers });
        socket = current;
        current.on("open", () => {
          isOpen = true;
          failures = 0;
          up();
          for (const text of outbox.splice(0)) current.send(text);
        });
        current.on("message", (data, isBinary) => {
          const message = isBinary ? undefined : parseJson(data.toString());
          if (message !== undefined) port.post(message);
        });
        // What went wrong is told by the close that follows.
        current.on("error", () => {});
        current.on("close", closed);
      };
      const closed = () => {
        if (isDone) return;
        failures += 1;
        if (isOpen) {
          // The window has to introduce itself anew, so it asks for another port.
          isDone = true;
          port.close();
          return;
        }
        failed(failures);
        retry = setTimeout(connect, backoff(failures));
      };

      port.onClose(() => {
        isDone = true;
        clearTimeout(retry);
        socket?.terminate();
      });
      port.onMessage((message) => {
        const text = JSON.stringify(message);
        if (isOpen) socket?.send(text);
        else outbox.push(text);
      });
      retry = setTimeout(connect, backoff(failures));
    },
  };
}
