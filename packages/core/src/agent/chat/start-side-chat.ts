/*
 * Creates a child session with the main session's owner, project and settings, marks it as a side
 * chat, and sends the question as its first message. The row must exist before the send, which
 * needs its id.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import { Refusal } from "@velmora/protocol/refusal";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import { toSummary } from "../../sessions/session-row.ts";
import type { Messages } from "../messages/messages.ts";
import { requireSession } from "./require-session.ts";
import { SIDE_CHAT_EFFORT, SIDE_CHAT_KEY, sideChatTitle } from "./side-chat.ts";

export interface StartSideChatDeps {
  readonly repo: Pick<SessionRepo, "create" | "getRow">;
  readonly send: Messages["send"];
}

/** Begins a side chat of the main session, with the question if there is one already. */
export async function startSideChat(
  mainId: string,
  question: string,
  { repo, send }: StartSideChatDeps,
): Promise<SessionSummary> {
  const main = await requireSession(repo, mainId);
  // Children of any kind are refused, so a side chat's parent is always a top-level session and
  // modelRef needs to look up only one level.
  if (main.parentSessionId !== null)
    throw new Refusal("invalid_request", "A side chat belongs to a main session.");
  const { mode, userId, projectId, workspaceId, model, permissionMode, overrides } = main;
  const asked = question.trim();
  const { id } = await repo.create({
    ...{ mode, userId, projectId, workspaceId, model, permissionMode },
    parentSessionId: mainId,
    effort: SIDE_CHAT_EFFORT,
    title: sideChatTitle(asked),
    overrides: {
      [SIDE_CHAT_KEY]: true,
      thinking: overrides.thinking !== false,
      remoteControl: overrides.remoteControl !== false,
      originClient: overrides.originClient,
    },
  });
  // A blank question still creates the session, with an empty title and no message.
  if (asked) await send(id, [{ type: "text", text: asked }]);
  // Read again, so that the summary includes what sending changed in the row.
  return toSummary(await requireSession(repo, id));
}
