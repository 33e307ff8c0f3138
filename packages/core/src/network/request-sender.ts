/** Who sends a request to the shared computer, and what for. */
import type { IncomingMessage } from "node:http";
import type { ClientKind } from "@velmora/protocol/accounts";
import { APP } from "@velmora/protocol/app";
import type { ClientInfo } from "../accounts/client-info.ts";

/** Programs other than browsers send no Origin. */
export function isSameOrigin({ headers }: IncomingMessage): boolean {
  return headers.origin === undefined || headers.origin === `http://${headers.host}`;
}

/** Of the web app's sign-in, which the browser keeps. */
export function cookieToken({ headers }: IncomingMessage): string | undefined {
  const start = `${APP.cookie}=`;
  const cookies = headers.cookie?.split(";").map((cookie) => cookie.trim());
  const value = cookies?.find((cookie) => cookie.startsWith(start))?.slice(start.length);
  try {
    return value ? decodeURIComponent(value) : undefined;
  } catch {
    return undefined;
  }
}

/** Of an app that keeps its sign-in itself. */
export function bearerToken({ headers }: IncomingMessage): string | undefined {
  return /^Bearer (.+)$/.exec(headers.authorization ?? "")?.[1];
}

export function clientOf({ headers, socket }: IncomingMessage, clientKind: ClientKind): ClientInfo {
  return {
    clientKind,
    // A socket that serves both families writes IPv4 addresses as IPv6 ones.
    ip: (socket.remoteAddress ?? "").replace(/^::ffff:(?=\d+\.)/i, ""),
    userAgent: headers["user-agent"] ?? "",
    network: true,
  };
}

export function appKind({ headers }: IncomingMessage): ClientKind {
  const userAgent = headers["user-agent"] ?? "";
  if (/^Velmora Mobile\b/.test(userAgent)) return "mobile";
  if (/^Velmora CLI\b/.test(userAgent)) return "cli";
  return "desktop";
}

/** Null when the address of the request makes no sense. */
export function pathOf({ url = "" }: IncomingMessage): string | null {
  return URL.parse(url, "http://localhost")?.pathname ?? null;
}
