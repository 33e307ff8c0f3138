/*
 * Holds the list logic behind the projects page: matching and ordering the projects, and the line
 * of details on a card.
 */
import type { AppContract } from "@velmora/protocol/rpc/contract";
import type { CallResult } from "@velmora/protocol/rpc/jsonrpc";
import { pluralCount } from "../../client/plural-count.ts";
import { formatRelativeTime } from "../../client/time-format.ts";

/** A project with the number of its files and chats. */
export type ListedProject = CallResult<AppContract, "projects.list">[number];
export type ProjectSort = "updated" | "name";

export function filterProjects(
  projects: readonly ListedProject[],
  search: string,
  sort: ProjectSort,
): ListedProject[] {
  // " Tax " becomes "tax" and matches "Income Tax". An empty search is contained in every text, so
  // it keeps all projects.
  const wanted = search.trim().toLowerCase();
  const found = projects.filter(({ name, description }) =>
    [name, description].some((text) => text.toLowerCase().includes(wanted)),
  );
  // `sort` works in place, which is fine here because `filter` has made a new array.
  return found.sort(sort === "name" ? byName : (a, b) => b.updatedAt - a.updatedAt);
}

/**
 * Base sensitivity ignores case and accents, so "Éclair" and "eclair" tie.
 */
const byName = (a: ListedProject, b: ListedProject) =>
  a.name.localeCompare(b.name, undefined, { sensitivity: "base" });

/** "Updated 3 days ago · 4 chats · 1 file". */
export function projectMeta(project: ListedProject, now?: number): string {
  const { updatedAt, sessionCount, fileCount } = project;
  // A count of zero yields false and is dropped before joining.
  return [
    `Updated ${formatRelativeTime(updatedAt, now)}`,
    sessionCount > 0 && pluralCount(sessionCount, "chat"),
    fileCount > 0 && pluralCount(fileCount, "file"),
  ]
    .filter(Boolean)
    .join(" · ");
}
