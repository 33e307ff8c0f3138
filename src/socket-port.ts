import type { IncomingHttpHeaders, IncomingMessage } from "node:http";
import { Socket } from "node:net";
import type { Port } from "@velmora/protocol/channel";
import { PortEnd } from "@velmora/protocol/port-end";
import { WebSocketServer } from "ws";
import { z } from "zod";

/** How the page asked for the socket. */
export interface SocketFacts {
  readonly headers: IncomingHttpHeaders;
  /** What the page sent right behind its request. */
  readonly head: Uint8Array;
}

const Facts = z.object({
  headers: z.record(z.string(), z.any()),
  head: z.instanceof(Uint8Array),
});

/** The pages are the app's own, so nothing that they send is too large. */
const sockets = new WebSocketServer({ noServer: true, perMessageDeflate: false, maxPayload: 0 });

/** Makes a port of a socket that a window's page opened and the shell handed over. */
export function socketPort(handle: unknown, facts: unknown): Port {
  if (!(handle instanceof Socket)) throw new TypeError("That isn’t a socket.");
  const { headers, head } = Facts.parse(facts);
  const end = new PortEnd(
    ({ message, closes }) => {
      if (closes) page?.close();
      else page?.send(JSON.stringify(message));
    },
    () => {},
  );
  let page: import("ws").WebSocket | undefined;
  handle.on("close", () => end.closed());
  const request = { method: "GET", headers, socket: handle } as unknown as IncomingMessage;
  sockets.handleUpgrade(request, handle, Buffer.from(head), (opened) => {
    page = opened;
    opened.on("message", (text) => end.received(JSON.parse(text.toString()), null));
    // What went wrong is told by the close that follows.
    opened.on("error", () => {});
  });
  return end;
}
