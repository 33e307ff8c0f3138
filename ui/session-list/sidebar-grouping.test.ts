/*
 * Checks which sections come out of each way of grouping and sorting, and that pins are kept apart
 * with the newest first. A single list of sessions serves all cases, each made to land somewhere
 * different. Results are squeezed into lines such as "lab: far", so one comparison covers the
 * labels, the order of sections and the order within them.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import { defaultUserPrefs, type SidebarView } from "@velmora/protocol/prefs";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { expect, test } from "vitest";
import { SidebarGrouping } from "./sidebar-grouping.ts";

/**
 * Months count from 0, so this is noon on 20 May in local time. From there 2 hours back is still
 * today, 30 hours back is 06:00 yesterday and 40 hours back is 20:00 on 18 May.
 */
const now = new Date(2026, 4, 20, 12).getTime();
const HOUR = 3_600_000;

/**
 * `more` is spread last, so whatever a case names replaces the default.
 */
const session = (id: string, more: Partial<SessionSummary>): SessionSummary => ({
  ...{ id, mode: "code", title: id, status: "idle", workspaceId: null, projectId: null },
  ...{ permissionMode: null, model: null, effort: null, connectorsOff: [], research: false },
  ...{ pinnedAt: null, createdAt: now, updatedAt: now, ...more },
});

const folder = (id: string, more: Partial<WorkspaceSummary> = {}): WorkspaceSummary => ({
  ...{ id, kind: "local", name: id, root: `/${id}`, host: null, deviceId: null },
  ...{ available: true, scratch: false, lastUsedAt: now, ...more },
});

/**
 * The scratch folder's session is expected under "No folder", and the ssh folder is the only one
 * that the "ssh" environment lets through.
 */
const workspaces = [
  folder("shop"),
  folder("s1", { scratch: true }),
  folder("lab", { kind: "ssh" }),
];
const groups = ["Trips", "Empty"].map((name) => ({
  id: name,
  name,
  collapsed: false,
  createdAt: 0,
}));
/**
 * "ant" is the latest by update but the oldest by creation, which tells the two sort orders apart.
 * "lost" names a folder that isn't in the list. "old pin" belongs to "Trips" and must still be
 * missing there, because pins leave the sections.
 */
const sessions = [
  session("zoo", { workspaceId: "shop", status: "waiting", updatedAt: now - 2 * HOUR }),
  session("ant", { workspaceId: "s1", groupId: "Trips", createdAt: now - 40 * HOUR }),
  session("lost", { workspaceId: "gone", updatedAt: now - 30 * HOUR, finishedUnseen: true }),
  session("far", { workspaceId: "lab", updatedAt: now - HOUR }),
  session("old pin", { pinnedAt: 1, groupId: "Trips" }),
  session("new pin", { pinnedAt: 2 }),
];

/** The sections as one line each, without what is pinned. */
const sectionsOf = (view: Partial<SidebarView>) =>
  SidebarGrouping(sessions, {
    ...{ workspaces, groups, now },
    view: { ...defaultUserPrefs().sidebar, ...view },
  }).groups.map(({ label, sessions: held }) => `${label}: ${held.map(({ id }) => id).join(" ")}`);

// An empty group gives a label with nothing after it, but a view that matches no session gives no
// sections at all.
test.each<[Partial<SidebarView>, string[]]>([
  [{}, ["No folder: ant", "lab: far", "shop: zoo", "Ungrouped: lost"]],
  [{ sortBy: "name" }, ["lab: far", "No folder: ant", "shop: zoo", "Ungrouped: lost"]],
  [{ groupBy: "date" }, ["Today: ant far zoo", "Yesterday: lost"]],
  [{ groupBy: "date", sortBy: "created" }, ["Today: zoo lost far", "May 18: ant"]],
  [{ groupBy: "state" }, ["Needs your attention: zoo", "Finished: lost", "Idle: ant far"]],
  [{ groupBy: "custom" }, ["Trips: ant", "Ungrouped: far zoo lost"]],
  [
    { groupBy: "custom", showEmptyGroups: true },
    ["Trips: ant", "Empty: ", "Ungrouped: far zoo lost"],
  ],
  [{ groupBy: "none", sortBy: "name" }, ["Recents: ant far lost zoo"]],
  [{ groupBy: "none", environments: ["ssh"] }, ["Recents: far"]],
  [{ groupBy: "none", environments: ["cloud"] }, []],
])("%j shows %j", (view, sections) => {
  expect(sectionsOf(view)).toEqual(sections);
});

test("the newest pin comes first, however the list is sorted", () => {
  const view = { ...defaultUserPrefs().sidebar, sortBy: "name" } as const;
  const { pinned } = SidebarGrouping(sessions, { view, workspaces, groups, now });
  expect(pinned.map(({ id }) => id)).toEqual(["new pin", "old pin"]);
});
