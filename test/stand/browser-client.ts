import type { IncomingMessage } from "node:http";

export const originOf = ({ headers }: IncomingMessage) => `http://${headers.host}`;

/** Who sends a request from a browser, as sign-ins remember it. */
export function webClient({ headers, socket }: IncomingMessage) {
  const userAgent = headers["user-agent"] ?? "";
  return { clientKind: "web", ip: socket.remoteAddress ?? "", userAgent } as const;
}
