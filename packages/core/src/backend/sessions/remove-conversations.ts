import { deleteConversations } from "../../privacy/conversations.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { sendWorkspaces } from "../clients/send-workspaces.ts";
import { endCoop } from "../coop/end-coop.ts";
import type { Services } from "../services.ts";
import { unfollowSession } from "./unfollow-session.ts";

/** Ends and deletes conversations of one person, with all that was begun from them. */
export async function removeConversations(
  services: Services,
  userId: string,
  ids: readonly string[],
): Promise<void> {
  const { sessions, database, broadcasts } = services;
  const rows = await Promise.all(ids.map((id) => sessions.getRow(id)));
  for (const id of ids) await endConversation(services, id);
  await deleteConversations(database, ids);
  for (const id of ids) broadcasts.emitToUser(userId, "sessions.removed", { id });
  if (ids.length > 0) broadcasts.emitToUser(userId, "projects.changed", {});
  await forgetScratchFolders(
    services,
    userId,
    rows.map((row) => row?.workspaceId ?? null),
  );
}

/** Lets go of all that a conversation has outside the database, before it is deleted there. */
export async function endConversation(services: Services, id: string): Promise<void> {
  const { coopTracks, chat } = services;
  await endCoop(services, id);
  await coopTracks.closeAll(id);
  await chat.discard(id);
  unfollowSession(services, id);
}

/** Takes those scratch folders off the person's list that no conversation uses any more. */
async function forgetScratchFolders(
  services: Services,
  userId: string,
  ids: readonly (string | null)[],
): Promise<void> {
  const known = ids.filter((id) => id !== null);
  if (known.length === 0 || !(await services.workspaces.forgetScratch(userId, known))) return;
  await sendWorkspaces(services, userId);
}

export async function removeConversation(services: Services, session: SessionRow): Promise<void> {
  const { database, broadcasts } = services;
  const { id, userId, projectId, workspaceId } = session;
  await endConversation(services, id);
  await deleteConversations(database, [id]);
  if (userId === null) return;
  broadcasts.emitToUser(userId, "sessions.removed", { id });
  if (projectId !== null) broadcasts.emitToUser(userId, "projects.changed", {});
  await forgetScratchFolders(services, userId, [workspaceId]);
}
