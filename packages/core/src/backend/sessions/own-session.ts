import type { SessionRow } from "../../sessions/session-row.ts";
import type { CallContext } from "../handler-family.ts";
import type { Services } from "../services.ts";
import { noConversation } from "./no-conversation.ts";

/** The caller's own conversation with what only its owner may know of it. */
export async function ownSession(
  { sessions, sessionAccess }: Services,
  id: string,
  context: CallContext,
): Promise<SessionRow> {
  await sessionAccess.sessionOrThrow(id, context);
  const session = await sessions.getRow(id);
  if (!session) throw noConversation();
  return session;
}
