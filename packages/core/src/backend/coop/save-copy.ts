import type { Message } from "@velmora/protocol/messages";
import type { Services } from "../services.ts";

/**
 * Keeps a shared conversation for somebody who was in it, as a chat of their own. Answers its id.
 * @param messages parents first
 */
export async function saveCoopCopy(
  { sessions, broadcasts }: Services,
  userId: string,
  messages: readonly Message[],
  title: string,
): Promise<string> {
  const chat = { mode: "chat", userId, title: `${title} (co-op)` } as const;
  const copy = await sessions.createFrom(messages, chat);
  broadcasts.sessionChanged(userId, copy);
  return copy.id;
}

/** Keeps the conversation as it stands. Nothing for one that is gone. */
export async function keepCoopCopy(
  services: Services,
  sessionId: string,
  userId: string,
): Promise<void> {
  const summary = await services.sessions.get(sessionId);
  if (!summary) return;
  // With what was written so far of a reply that goes on.
  const { messages } = await services.chat.snapshot(sessionId);
  await saveCoopCopy(services, userId, messages, summary.title || "Untitled");
}
