/*
 * Sorts project entries into one collapsible group for each project, ordered by project name. The
 * entries carry only a `projectId`, so the names come from a separate query.
 */
import type { MemoryEntry } from "@velmora/protocol/memory";
import { useState } from "react";
import { useProjects } from "../../client/project-queries.ts";
import { DisclosureChevron } from "../../kit/disclosure-chevron.tsx";
import { MemoryEntryRow } from "./memory-entry-row.tsx";

/** What is remembered of projects, project by project. */
export function ProjectMemoryGroups({ entries }: { entries: readonly MemoryEntry[] }) {
  // Until the projects load, and for an id that isn't among them, a group is called "Project". The
  // groups are sorted again once the names arrive.
  const { data: projects = [] } = useProjects();
  // Entries keep their order within a group: project ids p2, p1, p2 give two groups, with both p2
  // entries in the first. Entries without a project share one group, whose id becomes "".
  const groups = [...Map.groupBy(entries, ({ projectId }) => projectId)].map(
    ([projectId, ofProject]) => ({
      id: projectId ?? "",
      name: projects.find(({ id }) => id === projectId)?.name ?? "Project",
      entries: ofProject,
    }),
  );
  // `sort` works in place, which is harmless to the props because `groups` is a new array on each
  // render.
  return groups
    .sort((one, other) => one.name.localeCompare(other.name))
    .map((group) => <ProjectGroup key={group.id} name={group.name} entries={group.entries} />);
}

function ProjectGroup({ name, entries }: { name: string; entries: readonly MemoryEntry[] }) {
  // Each group opens by itself and starts closed. Its key is the project id, so it stays open when
  // the groups change order.
  const [open, setOpen] = useState(false);
  return (
    <>
      <button
        type="button"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        className="framed-row flex w-full items-center gap-2 px-3.5 py-2.5 text-left transition-colors hover:bg-fill-ghost-hover"
      >
        <DisclosureChevron open={open} />
        <span className="min-w-0 flex-1 truncate font-name">{name}</span>
        <span className="text-sm text-muted">
          {entries.length === 1 ? "1 entry" : `${entries.length} entries`}
        </span>
      </button>
      {open &&
        entries.map((entry) => (
          <MemoryEntryRow
            key={entry.id}
            id={entry.id}
            title={entry.title}
            summary={entry.summary}
            entry={entry}
          />
        ))}
    </>
  );
}
