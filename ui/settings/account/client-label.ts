import type { ClientKind } from "@velmora/protocol/accounts";

// The first that matches counts: browsers name each other, and phones the systems they come from.
const browsers = [
  [/Edg\//, "Edge"],
  [/Firefox\//, "Firefox"],
  [/Chrome\//, "Chrome"],
  [/Safari\//, "Safari"],
] as const;
const systems = [
  [/iPhone|iPad/, "iOS"],
  [/Android/, "Android"],
  [/Mac OS X|Macintosh|darwin/, "macOS"],
  [/Windows|win32/, "Windows"],
  [/Linux|linux/, "Linux"],
] as const;

const firstMatch = (patterns: typeof browsers | typeof systems, userAgent: string) =>
  patterns.find(([pattern]) => pattern.test(userAgent))?.[1];

function product(kind: ClientKind, userAgent: string): string {
  if (kind === "desktop") return "Velmora Desktop";
  if (kind === "cli") return "Velmora CLI";
  if (kind === "extension")
    return userAgent.includes("Firefox/") ? "Velmora for Firefox" : "Velmora for Chrome";
  return firstMatch(browsers, userAgent) ?? "Browser";
}

/** What somebody is signed in with, such as "Chrome on macOS". */
export function clientLabel(kind: ClientKind, userAgent: string): string {
  const system = firstMatch(systems, userAgent);
  return system ? `${product(kind, userAgent)} on ${system}` : product(kind, userAgent);
}
