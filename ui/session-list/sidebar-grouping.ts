/*
 * Arranges a flat list of sessions for the sidebar. Those outside the chosen environments are
 * dropped first, the rest are sorted, and only then are pins split from the others. The view's
 * `groupBy` picks the function that cuts the others into sections. Grouping keeps the order it is
 * given, so the sort made at the start carries over into the sections.
 */
import type { SessionGroup, SessionSummary } from "@velmora/protocol/domain";
import type { SidebarEnvironment, SidebarView } from "@velmora/protocol/prefs";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { dateBucket } from "../client/time-format.ts";
import { workspaceEnvironment } from "../client/workspace-environment.ts";
import { groupSessionsByFolder, type NewSessionPlace } from "./group-sessions-by-folder.ts";
import { SESSION_STATES } from "./session-states.ts";
import { sidebarEnvironments } from "./sidebar-environments.ts";
import { byName, sortSessions } from "./sort-sessions.ts";

export interface SidebarSection {
  /** Unique within the list. */
  readonly key: string;
  readonly label: string;
  readonly sessions: readonly SessionSummary[];
  /** Where a new session of this section begins; null where none can. */
  readonly start: NewSessionPlace | null;
  readonly workspace: WorkspaceSummary | null;
  /** The person's own group that this is. */
  readonly custom: SessionGroup | null;
}

export interface GroupingContext {
  readonly view: SidebarView;
  readonly workspaces: readonly WorkspaceSummary[];
  readonly groups: readonly SessionGroup[];
  readonly thisDevice?: string | undefined;
  /**
   * Handed to `dateBucket` as the moment that days are counted from; the tests fix it.
   */
  readonly now?: number;
}

/** The sessions as the person wants to see them: pinned ones by themselves, the rest in sections. */
export function SidebarGrouping(sessions: readonly SessionSummary[], context: GroupingContext) {
  const { view, workspaces, thisDevice } = context;
  const folders = new Map(workspaces.map((workspace) => [workspace.id, workspace]));
  const shown = sessions.filter((session) =>
    matchesEnvironments(session, folders, view.environments, thisDevice),
  );
  const sorted = sortSessions(shown, view.sortBy);
  // This test and the one for pins are exact opposites, so each shown session ends up in one of
  // the two lists and never in both.
  const rest = sorted.filter(({ pinnedAt }) => pinnedAt === null);
  return {
    pinned: sorted
      .filter(({ pinnedAt }) => pinnedAt !== null)
      .sort((a, b) => (b.pinnedAt ?? 0) - (a.pinnedAt ?? 0)),
    groups: sectionsOf(rest, context),
  };
}

/** A session without a known folder counts as one of this computer. */
export function matchesEnvironments(
  session: Pick<SessionSummary, "workspaceId">,
  folders: ReadonlyMap<string, WorkspaceSummary>,
  chosen: readonly SidebarEnvironment[],
  thisDevice?: string,
): boolean {
  // With every environment chosen nothing can be left out, so the folder needn't be looked up.
  if (sidebarEnvironments.every((environment) => chosen.includes(environment))) return true;
  const folder = folders.get(session.workspaceId ?? "");
  return chosen.includes(folder ? workspaceEnvironment(folder, thisDevice) : "local");
}

function sectionsOf(sessions: SessionSummary[], context: GroupingContext): SidebarSection[] {
  switch (context.view.groupBy) {
    case "none":
      return sessions.length > 0 ? [section("all", "Recents", sessions)] : [];
    case "date":
      return byDate(sessions, context);
    case "state":
      return byState(sessions);
    case "custom":
      return byGroup(sessions, context);
    case "folder":
      return byFolder(sessions, context);
  }
}

function byDate(
  sessions: readonly SessionSummary[],
  { view, now }: GroupingContext,
): SidebarSection[] {
  // Days are cut by the same time that sections are ordered by: creation if the view sorts by it,
  // otherwise the last update.
  const time = timeOf(view);
  // Groups come out in the order their first session was met, which under a sort by name may put
  // yesterday before today. Hence the sort by newest afterwards.
  return [...Map.groupBy(sessions, (session) => dateBucket(time(session), now))]
    .map(([label, held]) => section(`date:${label}`, label, held))
    .sort(byNewest(time));
}

function byState(sessions: readonly SessionSummary[]): SidebarSection[] {
  // The map's keys are the state objects themselves, so the lookup below works only with the same
  // objects from `SESSION_STATES`. The last state fits everything, so each session finds one; a
  // waiting session that is also unseen goes to "waiting", which is tested first.
  const held = Map.groupBy(sessions, (session) => SESSION_STATES.find(({ fits }) => fits(session)));
  // Walking the states and not the map keeps their fixed order, whichever session comes first.
  // States without sessions get no section.
  return SESSION_STATES.flatMap((state) => {
    const own = held.get(state);
    return own ? [section(`state:${state.key}`, state.label, own)] : [];
  });
}

function byGroup(
  sessions: readonly SessionSummary[],
  { groups, view }: GroupingContext,
): SidebarSection[] {
  // A session may name a group that isn't in the list. It then counts as ungrouped, so it stays
  // visible.
  const known = new Set(groups.map(({ id }) => id));
  const held = Map.groupBy(sessions, ({ groupId }) =>
    groupId && known.has(groupId) ? groupId : null,
  );
  // Sections follow the order of `groups`. One without sessions is kept only if the view shows
  // empty groups, and then gets an empty list.
  const own = groups
    .filter(({ id }) => held.has(id) || view.showEmptyGroups)
    .map((custom) => ({
      ...section(`group:${custom.id}`, custom.name, held.get(custom.id) ?? []),
      start: { group: custom.id },
      custom,
    }));
  // "Ungrouped" appears only when it holds something, even if empty groups are shown.
  const others = held.get(null);
  return others ? [...own, section("ungrouped", "Ungrouped", others)] : own;
}

function byFolder(
  sessions: readonly SessionSummary[],
  { view, workspaces }: GroupingContext,
): SidebarSection[] {
  // A section without a folder has no id, so its label stands in for one in the key, as in
  // "folder:No folder". Each section's sessions are sorted again here, whatever order the grouping
  // by folder left them in.
  const sections = groupSessionsByFolder(sessions, workspaces).map(
    ({ label, workspace, start, sessions: held }) => ({
      ...section(`folder:${workspace?.id ?? label}`, label, sortSessions(held, view.sortBy)),
      start,
      workspace,
    }),
  );
  // Sorting by name orders the headings too, and sorting by creation puts the section with the
  // newest session first. Otherwise the order from `groupSessionsByFolder` stands.
  if (view.sortBy === "name") return sections.sort((a, b) => byName(a.label, b.label));
  return view.sortBy === "created" ? sections.sort(byNewest(timeOf(view))) : sections;
}

/**
 * The bare form of a section. Those made from groups or folders spread it and then replace the
 * nulls they have values for, so the spread has to come first.
 */
const section = (
  key: string,
  label: string,
  sessions: readonly SessionSummary[],
): SidebarSection => ({ key, label, sessions, start: null, workspace: null, custom: null });

const timeOf =
  ({ sortBy }: SidebarView) =>
  (session: SessionSummary) =>
    sortBy === "created" ? session.createdAt : session.updatedAt;

const byNewest =
  (time: (session: SessionSummary) => number) => (a: SidebarSection, b: SidebarSection) =>
    newestOf(b, time) - newestOf(a, time);

/**
 * A section is as new as its newest session, wherever that stands in it: times of 5, 9 and 7 give
 * 9.
 */
const newestOf = ({ sessions }: SidebarSection, time: (session: SessionSummary) => number) =>
  Math.max(...sessions.map(time));
