/*
 * Builds the recents list of the sidebar from three queries: chats, tasks and projects. Chats and
 * tasks are joined into one list after the filter, and that list feeds both the pinned section and
 * the sections by date. The filter is local state and applies where chats and tasks are separate
 * and both exist.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import type { Project } from "@velmora/protocol/workspaces";
import { ListFilter } from "lucide-react";
import { useMemo, useState } from "react";
import { useIsUnifiedChat } from "../../client/app-info.ts";
import { useProjects } from "../../client/project-queries.ts";
import { useSessions } from "../../client/session-queries.ts";
import {
  MenuContent,
  MenuGroup,
  MenuGroupLabel,
  MenuRadioGroup,
  MenuRadioItem,
  MenuRoot,
  MenuTrigger,
} from "../../kit/menu.tsx";
import { HeaderButton } from "../../session-list/header-button.tsx";
import { SectionHeader } from "../../session-list/section-header.tsx";
import { SessionRows } from "../../session-list/session-rows.tsx";
import { PinnedProjectRow } from "./pinned-project-row.tsx";
import { pinnedFirst, sectionsByDate } from "./recent-sections.ts";
import { RecentSessionRow } from "./recent-session-row.tsx";

/**
 * The keys are the filter values and the texts their menu labels; Filter is derived from them, so
 * an entry added here widens the type as well.
 */
const filters = { all: "All", chat: "Chats", work: "Cowork tasks" } as const;
type Filter = keyof typeof filters;

/**
 * One array for all three defaults. A fresh [] on each render would be a new dependency every
 * time, and the memos below would recompute while data is missing.
 */
const none: never[] = [];

/** Chats and tasks by the day of their last message; what is pinned stands above. */
export function ChatRecents() {
  const { data: chats = none } = useSessions({ mode: "chat" });
  const { data: tasks = none } = useSessions({ mode: "work" });
  const { data: projects = none } = useProjects();
  const isUnified = useIsUnifiedChat();
  const [chosen, setChosen] = useState<Filter>("all");
  // With one of the lists empty there is nothing to tell apart, so the button is not offered.
  const canFilter = !isUnified && chats.length > 0 && tasks.length > 0;
  // The choice is ignored, not reset, when filtering is impossible. If “work” was chosen and the
  // last task disappears, the chats show instead of an empty list; once there is a task again, the
  // choice applies again.
  const filter = canFilter ? chosen : "all";

  // Leaves out the kind that was not asked for. Chats simply come before tasks here, so this order
  // says nothing about time.
  const shown = useMemo(
    () => [...(filter === "work" ? [] : chats), ...(filter === "chat" ? [] : tasks)],
    [chats, tasks, filter],
  );
  // Projects go in whatever the filter is; it narrows the sessions alone.
  const pinned = useMemo(() => pinnedFirst(projects, shown), [projects, shown]);
  const sections = useMemo(() => sectionsByDate(shown), [shown]);
  // The filter button belongs to no date in particular, so it sits in the header of whichever
  // section comes first.
  return (
    <>
      {pinned.length > 0 && (
        <section aria-label="Pinned">
          <SectionHeader label="Pinned" />
          {pinned.map((item) => (
            <PinnedRow key={item.id} item={item} />
          ))}
        </section>
      )}
      {sections.map(({ label, sessions }, index) => (
        <section key={label} aria-label={label}>
          <SectionHeader label={label}>
            {index === 0 && canFilter && <RecentsFilter value={filter} onChange={setChosen} />}
          </SectionHeader>
          <SessionRows sessions={sessions}>
            {(session) => <RecentSessionRow key={session.id} session={session} />}
          </SessionRows>
        </section>
      ))}
    </>
  );
}

/**
 * Tells the two types apart by the mode field that sessions have. If Project gained a field of
 * that name, projects would be drawn as sessions.
 */
function PinnedRow({ item }: { item: Project | SessionSummary }) {
  return "mode" in item ? <RecentSessionRow session={item} /> : <PinnedProjectRow project={item} />;
}

interface RecentsFilterProps {
  value: Filter;
  onChange: (value: Filter) => void;
}

/**
 * The icon is coloured while a filter is active, a reminder that some sessions are hidden.
 */
function RecentsFilter({ value, onChange }: RecentsFilterProps) {
  return (
    <MenuRoot>
      <MenuTrigger
        render={
          <HeaderButton
            icon={ListFilter}
            label="Filter recents"
            className={value === "all" ? undefined : "text-primary"}
          />
        }
      />
      <MenuContent>
        <MenuGroup>
          <MenuGroupLabel>Show</MenuGroupLabel>
          <MenuRadioGroup value={value} onValueChange={onChange}>
            {Object.entries(filters).map(([key, label]) => (
              <MenuRadioItem key={key} value={key}>
                {label}
              </MenuRadioItem>
            ))}
          </MenuRadioGroup>
        </MenuGroup>
      </MenuContent>
    </MenuRoot>
  );
}
