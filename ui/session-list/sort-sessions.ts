/*
 * Orders sessions by name, creation or last update. The result is a new array, because toSorted
 * leaves its input untouched.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import type { SidebarView } from "@velmora/protocol/prefs";
import { sessionTitle } from "../client/session-names.ts";

/** Ignores case and accents. */
export const byName = new Intl.Collator(undefined, { sensitivity: "base" }).compare;

export function sortSessions(
  sessions: readonly SessionSummary[],
  sortBy: SidebarView["sortBy"],
): SessionSummary[] {
  const newestFirst = (a: SessionSummary, b: SessionSummary) => b.updatedAt - a.updatedAt;
  if (sortBy === "created") return sessions.toSorted((a, b) => b.createdAt - a.createdAt);
  if (sortBy !== "name") return sessions.toSorted(newestFirst);
  // Titles that differ only in case or accents compare as 0, so "Café" and "cafe" fall through to
  // the newer update first.
  return sessions.toSorted((a, b) => byName(sessionTitle(a), sessionTitle(b)) || newestFirst(a, b));
}
