/*
 * Splits what the sidebar lists into two parts that don't overlap: the pinned items in one list,
 * and the other sessions in dated sections.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import type { Project } from "@velmora/protocol/workspaces";
import { dateBucket } from "../../client/time-format.ts";
import { sortSessions } from "../../session-list/sort-sessions.ts";

/**
 * Only null means unpinned; a time of 0 would still be a pin.
 */
const isPinned = ({ pinnedAt }: { readonly pinnedAt: number | null }) => pinnedAt !== null;

/** Pinned projects and sessions together, the newest pin first. */
export function pinnedFirst(
  projects: readonly Project[],
  sessions: readonly SessionSummary[],
): (Project | SessionSummary)[] {
  // The spread makes a new array, so sorting in place leaves the callers' lists alone. Pins at 100
  // and 300 come out as 300, 100.
  return [...projects, ...sessions]
    .filter(isPinned)
    .sort((a, b) => (b.pinnedAt ?? 0) - (a.pinnedAt ?? 0));
}

/** What isn't pinned, by the day of its last change. */
export function sectionsByDate(sessions: readonly SessionSummary[], now?: number) {
  const others = sessions.filter((session) => !isPinned(session));
  // A Map keeps its keys in the order they were first added, so sorting before grouping also sets
  // the order of the sections.
  const byLabel = Map.groupBy(sortSessions(others, "activity"), ({ updatedAt }) =>
    dateBucket(updatedAt, now),
  );
  return [...byLabel].map(([label, held]) => ({ label, sessions: held }));
}
