/*
 * Picks the addresses to put in a phone's QR code, or refuses with the reason. A backend that can
 * share itself gives its network addresses, and a web server gives the origin of the page.
 */
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { Services } from "../services.ts";
import { canShare } from "./network-sharing.ts";

/**
 * Where a phone that scans a QR code reaches this backend.
 * @param origin of the page that shows the code
 */
export function phoneAddresses(
  { platform, networkShare }: Services,
  origin: string | null,
): readonly string[] {
  if (canShare(platform)) {
    const { enabled, listening, addresses } = networkShare.status();
    if (!enabled || !listening) throw appError("unsupported", NOT_SHARED);
    if (addresses.length === 0) throw appError("unsupported", NO_ADDRESS);
    return addresses;
  }
  if (platform.surface !== "web") throw appError("unsupported", NEVER);
  // The null check has to come first, because `new URL` needs a string.
  if (origin === null || isLoopback(new URL(origin).hostname)) {
    throw appError("unsupported", ONLY_HERE);
  }
  return [origin.replace(/\/$/, "")];
}

const NOT_SHARED =
  "Turn on “Share on your network” in Settings › Connection first, then show the code again.";
const NO_ADDRESS = "This computer has no address on a network that a phone could reach.";
const NEVER =
  "Only a server, or a computer sharing itself on the network, can sign a phone in by QR code.";
const ONLY_HERE =
  "This page was opened as localhost, which a phone cannot reach. Open Velmora at the server’s own address and show the code again.";

function isLoopback(host: string): boolean {
  return /^(localhost|127\.|\[?::1\]?$)/.test(host);
}
