/** Who a message between sessions came from, seen from the one that got it. */
export const NOTICE_SOURCE_PHRASES = {
  session: "another session",
  parent: "the parent session",
  "sub-agent": "a sub-agent",
} as const;

/** Whom an agent writes to, by the address that it gives. */
export function recipientPhrase(to: string): string {
  if (to === "parent") return NOTICE_SOURCE_PHRASES.parent;
  return to.startsWith("agent:")
    ? NOTICE_SOURCE_PHRASES["sub-agent"]
    : NOTICE_SOURCE_PHRASES.session;
}
