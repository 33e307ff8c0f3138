/** How the people in a shared session see it, each in their own way. */
import { accountParticipant } from "@velmora/protocol/coop";
import type { SessionSnapshot, SessionSummary } from "@velmora/protocol/domain";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import { appError, type HandlerInput } from "@velmora/protocol/rpc/jsonrpc";
import type { OwnView } from "../../coop/people/participant-repo.ts";
import { isOf } from "../clients/connection.ts";
import { me } from "../handler-checks.ts";
import type { CallContext } from "../handler-family.ts";
import type { Services } from "../services.ts";
import { noConversation } from "../sessions/no-conversation.ts";
import { unfollowSession } from "../sessions/unfollow-session.ts";

/**
 * Adds to a summary what this one person sees of a shared session. The owner keeps the session's
 * own title, pin and archive state, and gets the role of host with those who are knocking. Anyone
 * else gets their own sidebar state laid over it. Somebody without a place gets the plain summary
 * back, so a caller who must not show them that checks first, as notifyParticipants does.
 */
export async function coopView(
  services: Services,
  summary: SessionSummary,
  userId: string,
): Promise<SessionSummary> {
  const { coop, coopHost, chat, sessions } = services;
  const { id } = summary;
  if (!coop.isShared(id)) return summary;
  const participants = coop.list(id);
  const host = participants.find(({ role }) => role === "host");
  const waitsFor = await chat.waitingFor(id);
  // What is waited for is a participant id, so the account id is put in that form before the two
  // are compared.
  const waitsForMe = waitsFor === accountParticipant(userId);
  const about = { hostName: host?.name ?? "", participants: participants.length };

  if ((await sessions.getRow(id))?.userId === userId) {
    const knocking = coopHost.knocking(id).map((guest) => ({ id: guest.id, name: guest.name }));
    const seen = { role: "host" as const, ...about, waitingOnYou: waitsForMe };
    // The list is left out altogether when nobody knocks, since spreading false adds nothing.
    return { ...summary, coop: { ...seen, ...(knocking.length > 0 && { knocking }) } };
  }

  const place = coop.participantOfUser(id, userId);
  const own = coop.ownView(id, userId);
  if (!place || !own) return summary;
  // When the session waits for the host, a trusted guest is told that it waits on them too, but a
  // trusted viewer isn't.
  const mayAnswerForHost = place.trusted && place.role !== "viewer";
  const waitsForHost = waitsFor !== null && waitsFor === host?.id;
  // Only the title falls back to the shared one. The other fields are replaced even when they are
  // null, so the host's pin, group or archive never shows in a guest's sidebar.
  return {
    ...summary,
    title: own.title ?? summary.title,
    pinnedAt: own.pinnedAt,
    groupId: own.groupId,
    archivedAt: own.archivedAt,
    finishedUnseen: own.finishedUnseenAt !== null,
    coop: {
      role: place.role,
      ...about,
      waitingOnYou: waitsForMe || (mayAnswerForHost && waitsForHost),
    },
  };
}

/** A conversation as this person sees it, with who shares it. */
export async function coopSnapshot(
  services: Services,
  snapshot: SessionSnapshot,
  userId: string,
): Promise<SessionSnapshot> {
  const { session } = snapshot;
  // What a shared session started is read without its people.
  if (!services.coop.rooms.get(session.id)) return snapshot;
  return { ...snapshot, session: await coopView(services, session, userId) };
}

type SessionChange = HandlerInput<AppContract, "sessions.update">;

/** A guest may only change how the session stands in their own sidebar. */
export async function updateOwnView(
  services: Services,
  change: SessionChange,
  context: CallContext,
): Promise<SessionSummary> {
  const { coop, groups, sessionAccess, broadcasts, sessions } = services;
  const { id: userId } = me(context);
  const { as } = await sessionAccess.sessionFor(change.id, context, "sessions.update");
  if (!as || as.role === "host") throw noConversation();

  // Whatever isn't named here lands in hosts and is refused when it has a value, null included. A
  // field added to the contract later is therefore closed to guests until it is named here.
  const { id, title, pinned, groupId, archived, unread, ...hosts } = change;
  if (Object.values(hosts).some((value) => value !== undefined)) {
    const host = coop.list(id).find(({ role }) => role === "host")?.name || "the host";
    throw appError("forbidden", `Only ${host} can change that.`);
  }
  if (groupId && !(await groups.get(userId, groupId))) {
    throw appError("not_found", "Group not found.");
  }
  // A field that the change leaves out keeps its stored value. A title of mere spaces becomes
  // null, after which coopView shows the shared title again.
  coop.changeOwnView(id, userId, {
    ...(title !== undefined && { title: title.trim() || null }),
    ...(pinned !== undefined && { pinnedAt: sinceNow(pinned) }),
    ...(groupId !== undefined && { groupId }),
    ...(archived !== undefined && { archivedAt: sinceNow(archived) }),
    ...(unread !== undefined && { finishedUnseenAt: sinceNow(unread) }),
  } satisfies Partial<OwnView>);

  // Read after the change, so that the view sent to this person's clients and the one returned
  // both hold what was just written.
  const summary = await sessions.get(id);
  if (!summary) throw noConversation();
  const view = await coopView(services, summary, userId);
  broadcasts.sessionChanged(userId, view);
  return view;
}

/** Shows the host who is in the session now, and who asks to be let in. */
export async function updateHostView(services: Services, sessionId: string): Promise<void> {
  const { sessions, broadcasts } = services;
  const userId = (await sessions.getRow(sessionId))?.userId;
  const summary = await sessions.get(sessionId);
  if (!userId || !summary) return;
  broadcasts.sessionChanged(userId, await coopView(services, summary, userId));
}

/** Tells people whose place in a session has changed, or who have lost it. */
export async function notifyParticipants(
  services: Services,
  sessionId: string,
  userIds: readonly string[],
): Promise<void> {
  const { sessions, coop, broadcasts } = services;
  const summary = await sessions.get(sessionId);
  for (const userId of userIds) {
    // Callers change the places first: endCoop, for one, ends the sharing before it gets here. A
    // session that is gone and a lost place both lead to the removal below.
    if (summary && coop.participantOfUser(sessionId, userId)) {
      broadcasts.sessionChanged(userId, await coopView(services, summary, userId));
      continue;
    }
    broadcasts.emitToUser(userId, "sessions.removed", { id: sessionId });
    unfollowSession(services, sessionId, isOf(userId));
  }
}

/**
 * These states are stored as the time they began, with null for not so.
 */
const sinceNow = (isSo: boolean) => (isSo ? Date.now() : null);
