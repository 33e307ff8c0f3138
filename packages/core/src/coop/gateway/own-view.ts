/*
 * Sorts a guest's edit of a joined session into what they may keep for themselves and what belongs
 * to the host. A host's field or somebody else's group makes it throw; otherwise it answers a
 * partial row and writes nothing itself.
 */
import type { AppContract } from "@velmora/protocol/rpc/contract";
import { appError, type HandlerInput } from "@velmora/protocol/rpc/jsonrpc";
import type { CoopGatewayDeps } from "./gateway-deps.ts";
import type { OwnView } from "./membership-repo.ts";
import type { Mirror } from "./mirror.ts";

type SessionChange = HandlerInput<AppContract, "sessions.update">;

export interface OwnViewDeps extends Pick<CoopGatewayDeps, "ownsGroup"> {
  readonly now: () => number;
}

/** What changes in the person's own sidebar; refuses what only the host can change. */
export async function ownViewChange(
  { membership }: Mirror,
  change: SessionChange,
  { ownsGroup, now }: OwnViewDeps,
): Promise<Partial<OwnView>> {
  // Whatever isn't named here lands in `hosts`, so a new field of the contract is refused until
  // somebody lists it. Keys that are present but undefined pass.
  const { id: _id, title, pinned, groupId, archived, unread, ...hosts } = change;
  if (Object.values(hosts).some((value) => value !== undefined)) {
    throw appError("forbidden", `Only ${membership.hostName} can change that.`);
  }
  // A null `groupId` needs no check and stays in the result.
  if (groupId && !(await ownsGroup(membership.userId, groupId))) {
    throw appError("not_found", "Group not found.");
  }
  const since = (isSo: boolean) => (isSo ? now() : null);
  // Fields that weren't given stay out, so that merging the result leaves their old values alone.
  // A title of only spaces becomes null.
  return {
    ...(title !== undefined && { localTitle: title.trim() || null }),
    ...(pinned !== undefined && { pinnedAt: since(pinned) }),
    ...(groupId !== undefined && { groupId }),
    ...(archived !== undefined && { archivedAt: since(archived) }),
    ...(unread !== undefined && { finishedUnseenAt: since(unread) }),
  };
}
