/*
 * Applies one change to a session and tells everyone who shows it. A caller who isn't the owner
 * goes to `updateOwnView`; for the owner, the checks come first, then a fresh read of the row,
 * then two writes: fields that mustn't count as activity, and the rest. The owner's clients, the
 * guests, the browser and remote access are told only after both writes, so they get stored
 * values. Throughout, undefined stands for a field that wasn't given, while null clears one.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import { sessionEffort } from "@velmora/protocol/effort";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import { appError, type HandlerInput } from "@velmora/protocol/rpc/jsonrpc";
import type { SessionPatch } from "../../sessions/session-repo.ts";
import type { SessionOverrides, SessionRow } from "../../sessions/session-row.ts";
import { coopView, notifyParticipants, updateOwnView } from "../coop/coop-views.ts";
import { me, projectOrThrow, refuseHiddenModel } from "../handler-checks.ts";
import type { CallContext } from "../handler-family.ts";
import type { Services } from "../services.ts";
import { noConversation } from "./no-conversation.ts";

type Change = HandlerInput<AppContract, "sessions.update">;

export async function updateSession(
  services: Services,
  change: Change,
  context: CallContext,
): Promise<SessionSummary> {
  const { sessions, broadcasts, sessionAccess, chat } = services;
  const { id, title, archived, remoteControl } = change;
  const { id: userId } = me(context);
  // A session that doesn't exist takes this way too, since a missing row has no user id to match.
  if ((await sessions.getRow(id))?.userId !== userId) {
    return updateOwnView(services, change, context);
  }

  await sessionAccess.sessionOrThrow(id, context);
  // Throws before anything is written, so a refused model, project or group leaves the whole
  // change unapplied.
  await check(services, change, context);
  // Read after the checks, which can take a while: other choices may have been stored meanwhile.
  const before = await sessions.getRow(id);
  if (!before) throw noConversation();
  // Goes before the other write, so that the summary fetched below already holds these fields as
  // well.
  await sessions.patchQuietly(id, bookkeeping(change));
  const activity = activityOf(change, before, context);
  // Null counts as a change: unpinning gives `pinnedAt: null` and runs `update`, whereas archiving
  // alone leaves every value undefined and only `get` runs.
  const isActive = Object.values(activity).some((value) => value !== undefined);
  const updated = isActive ? await sessions.update(id, activity) : await sessions.get(id);
  if (!updated) throw noConversation();

  const view = await coopView(services, updated, userId);
  broadcasts.sessionChanged(userId, view);
  if (title !== undefined) await tellGuests(services, updated);
  // A change that archives and renames at once is reported as archived only. Taking a session out
  // of the archive isn't reported here.
  if (archived) chat.browserChanged(id, "archived");
  else if (title !== undefined) chat.browserChanged(id, "renamed");
  if (remoteControl !== undefined) await sessionAccess.syncRemoteAccess(userId, id);
  const countsInProject = archived !== undefined && updated.projectId !== null;
  // Moving a session out of its project leaves `updated.projectId` null, so only the comparison
  // with the earlier row catches that case.
  if (countsInProject || updated.projectId !== before.projectId) {
    broadcasts.emitToUser(userId, "projects.changed", {});
  }
  return view;
}

/** Guests see the session under its new name, here and on other computers. */
async function tellGuests(services: Services, { id, title }: SessionSummary): Promise<void> {
  const { coop, chat } = services;
  if (!coop.isShared(id)) return;
  chat.notify(id, { type: "title", title });
  await notifyParticipants(services, id, coop.guestAccounts(id));
}

async function check(
  services: Services,
  { model, projectId, groupId }: Change,
  context: CallContext,
): Promise<void> {
  const { id: userId } = me(context);
  if (model !== undefined) await refuseHiddenModel(services, model, userId);
  // Null passes unchecked, as it takes the session out of its project; the same goes for the group
  // below.
  if (projectId) await projectOrThrow(services, projectId, context);
  if (groupId && !(await services.groups.get(userId, groupId))) {
    throw appError("not_found", "Group not found.");
  }
}

/** What mustn't move the session up among the recent ones. */
function bookkeeping({ groupId, archived, unread }: Change): SessionPatch {
  return { groupId, archivedAt: sinceNow(archived), finishedUnseenAt: sinceNow(unread) };
}

/**
 * Needs the stored row for two fields: the effort is fitted to the session's mode, and the
 * overrides are merged into the stored ones.
 */
function activityOf(change: Change, before: SessionRow, context: CallContext): SessionPatch {
  const { title, pinned, model, effort, projectId, permissionMode } = change;
  return {
    title,
    pinnedAt: sinceNow(pinned),
    model,
    effort: effort === undefined ? undefined : sessionEffort(effort, before.mode),
    projectId,
    permissionMode,
    overrides: overridesOf(change, before.overrides, context),
  };
}

/**
 * Gives the whole merged object, or undefined when none of the five was given, so that a mere
 * rename doesn't rewrite the overrides. An explicit false survives the merge, because `??` falls
 * back only on null and undefined.
 */
function overridesOf(
  { connectorsOff, research, thinking, remoteControl, imageModel }: Change,
  stored: SessionOverrides,
  { connection }: CallContext,
): SessionOverrides | undefined {
  const given = [connectorsOff, research, thinking, remoteControl, imageModel];
  if (given.every((value) => value === undefined)) return undefined;
  return {
    ...stored,
    connectorsOff: connectorsOff ?? stored.connectorsOff,
    research: research ?? stored.research,
    thinking: thinking ?? stored.thinking,
    // Null goes back to the person's own default.
    imageModel: imageModel === undefined ? stored.imageModel : (imageModel ?? undefined),
    ...(remoteControl !== undefined && {
      remoteControl,
      // Whoever hides the session from the other devices keeps it on their own.
      originClient: stored.originClient ?? connection.auth?.sessionId,
    }),
  };
}

/**
 * Turns a flag into a moment: true becomes the current time, false becomes null, and undefined
 * stays undefined.
 */
function sinceNow(isSo: boolean | undefined): number | null | undefined {
  if (isSo === undefined) return undefined;
  return isSo ? Date.now() : null;
}
