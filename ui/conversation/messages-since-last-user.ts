import type { Message } from "@velmora/protocol/messages";

/** What came of the person's newest message; notes for the model alone are none of theirs. */
export function messagesSinceLastUser(messages: readonly Message[]): readonly Message[] {
  const asked = messages.findLastIndex(
    ({ role, parts }) => role === "user" && parts.some(({ type }) => type !== "context"),
  );
  return messages.slice(asked + 1);
}
