/*
 * Loads the sessions of one mode with the folders, the groups and the saved view, and lays them
 * out as a pinned section followed by those that SidebarGrouping makes. The view's status already
 * narrows the query, while the whole view goes to the grouping. The control for the view sits in
 * the heading of the first group, or in that of the placeholder when there is nothing to list.
 */
import { useMemo } from "react";
import { desktopBridge } from "../client/platform.ts";
import { useSidebarView } from "../client/prefs-queries.ts";
import { sessionNoun } from "../client/session-names.ts";
import { useGroups, useSessions } from "../client/session-queries.ts";
import { useWorkspaces } from "../client/workspace-queries.ts";
import { SectionHeader } from "./section-header.tsx";
import { SessionRows } from "./session-rows.tsx";
import { SidebarGroupSection } from "./sidebar-group-section.tsx";
import { SidebarGrouping } from "./sidebar-grouping.ts";
import { SidebarViewOptions } from "./sidebar-view-options.tsx";
import { StatusSessionRow } from "./status-session-row.tsx";

export interface CodeSessionListProps {
  mode: "code" | "work";
  className?: string;
}

/** All sessions in folders, or all tasks, in the order and the groups that the person chose. */
export function CodeSessionList({ mode, className }: CodeSessionListProps) {
  const { view, set } = useSidebarView();
  const { data: sessions } = useSessions({ mode, archived: view.status });
  const { data: workspaces } = useWorkspaces();
  const { data: groups } = useGroups();
  const noun = sessionNoun({ mode });
  // Must stand above the early return, as hooks have to run in the same order on every render; the
  // empty arrays fill in while data is loading. `desktopBridge` is imported rather than a prop or
  // state, so it isn't among the dependencies.
  const grouped = useMemo(
    () =>
      SidebarGrouping(sessions ?? [], {
        view,
        workspaces: workspaces ?? [],
        groups: groups ?? [],
        thisDevice: desktopBridge?.device.id,
      }),
    [sessions, view, workspaces, groups],
  );
  // Where a session belongs isn't known before the folders are: it would jump from group to group.
  if (!sessions || !workspaces || !groups) return null;

  const options = <SidebarViewOptions view={view} set={set} noun={noun} />;
  const { pinned, groups: sections } = grouped;
  // Called only when nothing is pinned and no group is left. If sessions were loaded all the same,
  // say 5, the view options hid them; with 0 loaded there are none yet. The archive has one note
  // for both cases.
  const emptyNote = () => {
    if (view.status === "archived") return `No archived ${noun}s.`;
    return sessions.length > 0 ? "Nothing matches these view options." : `No ${noun}s yet.`;
  };
  return (
    <div className={className}>
      {pinned.length > 0 && (
        <section aria-label="Pinned">
          <SectionHeader label="Pinned" />
          <SessionRows sessions={pinned}>
            {(session) => <StatusSessionRow key={session.id} session={session} />}
          </SessionRows>
        </section>
      )}
      {sections.map((section, index) => (
        <SidebarGroupSection key={section.key} group={section} mode={mode} noun={noun}>
          {index === 0 && options}
        </SidebarGroupSection>
      ))}
      {pinned.length === 0 && sections.length === 0 && (
        <section aria-label="Sessions">
          <SectionHeader label={mode === "work" ? "Tasks" : "Sessions"}>{options}</SectionHeader>
          <p className="px-2 py-1.5 text-sm text-muted">{emptyNote()}</p>
        </section>
      )}
    </div>
  );
}
