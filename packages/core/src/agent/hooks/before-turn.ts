import { type Message, messageText } from "@velmora/protocol/messages";
import { escapeTags } from "@velmora/protocol/tags";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { SessionHooks } from "../ports.ts";

/**
 * Runs what people hung on the start of a turn. Answers the reason when that blocks the message, or
 * the message with what the model is told on top; null when it stays as it is.
 */
export async function beforeTurn(
  session: SessionRow,
  hooks: Pick<SessionHooks, "beforeTurn">,
  submitted: boolean,
  repo: Pick<SessionRepo, "getMessage">,
  signal: AbortSignal,
): Promise<{ readonly block: string } | { readonly message: Message | null }> {
  const message = await repo.getMessage(session.headMessageId ?? "");
  if (message?.role !== "user" || message.kind !== "normal") return { message: null };
  const first = session.systemSnapshot === null;
  const prompt = submitted ? messageText(message.parts) : null;
  const { block, context } = await hooks.beforeTurn({ first, prompt }, signal);
  if (block !== undefined) return { block };
  if (!context) return { message: null };
  const part = { type: "context" as const, text: escapeTags(context) };
  return { message: { ...message, parts: [...message.parts, part] } };
}
