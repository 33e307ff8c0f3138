import type { IdentityOutcome } from "@velmora/protocol/desktop-bridge";

/**
 * How a sign-in ended, by where the server sends the person at its end: back to its own front page. Null
 * for every other address on the way.
 */
export function connectOutcome(address: string, serverUrl: string): IdentityOutcome | null {
  const url = URL.parse(address);
  if (!url || url.origin !== URL.parse(serverUrl)?.origin || url.pathname !== "/") return null;
  const code = url.searchParams.get("signIn");
  return code ? { status: "failed", code } : { status: "connected" };
}
