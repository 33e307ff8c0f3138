/*
 * Builds one list from the caller's own sessions and those shared with them. The store filters the
 * own ones, which are then checked against what this connection may see; the shared ones are
 * filtered here by fits. Both are merged before sorting and cutting, so the limit holds for the
 * whole list.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import type { HandlerInput } from "@velmora/protocol/rpc/jsonrpc";
import { coopView } from "../coop/coop-views.ts";
import { me } from "../handler-checks.ts";
import type { CallContext } from "../handler-family.ts";
import type { Services } from "../services.ts";

type Filter = HandlerInput<AppContract, "sessions.list">;

/** The caller's sessions and those of others that they are a guest of, the pinned ones first. */
export async function listSessions(
  services: Services,
  filter: Filter,
  context: CallContext,
): Promise<SessionSummary[]> {
  const own = await ownSessions(services, filter, context);
  // A guest's project is none of the host's.
  const others = filter.projectId === undefined ? await sharedWithMe(services, context) : [];
  // An unpinned session counts as pinned at 0, so it follows the pinned ones and is ordered by its
  // last update. With (pinnedAt, updatedAt) of (null, 90), (50, 10) and (null, 70), the order is
  // 10, 90, 70 by update.
  return [...own, ...others.filter((summary) => fits(summary, filter))]
    .sort((a, b) => (b.pinnedAt ?? 0) - (a.pinnedAt ?? 0) || b.updatedAt - a.updatedAt)
    .slice(0, filter.limit);
}

async function ownSessions(
  services: Services,
  filter: Filter,
  context: CallContext,
): Promise<SessionSummary[]> {
  const { sessions, sessionAccess } = services;
  const { id: userId } = me(context);
  const views: SessionSummary[] = [];
  for (const summary of await sessions.list({ ...filter, userId })) {
    const session = await sessions.getRow(summary.id);
    // Skips a session deleted since it was listed, and one that its owner keeps from this sign-in.
    if (!session || !(await sessionAccess.canAccessSession(session, context.connection))) continue;
    views.push(await coopView(services, summary, userId));
  }
  return views;
}

async function sharedWithMe(services: Services, context: CallContext): Promise<SessionSummary[]> {
  const { sessions, coop, coopGateway } = services;
  const { id: userId } = me(context);
  const views: SessionSummary[] = [];
  for (const id of coop.joinedBy(userId)) {
    const summary = await sessions.get(id);
    if (summary) views.push(await coopView(services, summary, userId));
  }
  return [...views, ...coopGateway.list(userId)];
}

function fits(
  { mode, title, archivedAt }: SessionSummary,
  { mode: wanted, query, archived }: Filter,
): boolean {
  if (wanted !== undefined && mode !== wanted) return false;
  if (query && !title.toLowerCase().includes(query.toLowerCase())) return false;
  // Without a value for archived, only sessions that aren't archived fit: the left side is false,
  // so archivedAt must be null.
  return archived === "all" || (archived === "archived") === (archivedAt !== null);
}
