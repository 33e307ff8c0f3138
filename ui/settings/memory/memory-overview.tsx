/*
 * Lays out the memory page: switches first, then the two fixed entries, one section for each
 * further kind that has entries, and a bar for telling Velmora something new. One query feeds all
 * the lists, and its entries are split here by their `section`. Project entries go on to
 * `ProjectMemoryGroups`, while the others become plain rows. While the query has no data, the
 * "You" section shows a spinner or the error in place of its rows.
 */
import { MEMORY_SECTION_TITLES, type MemoryEntry } from "@velmora/protocol/memory";
import { describeError } from "../../client/describe-error.ts";
import { useMemoryEntries } from "../../client/memory-queries.ts";
import { Spinner } from "../../kit/spinner.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { MemoryBar } from "./memory-bar.tsx";
import { MemoryEntryRow } from "./memory-entry-row.tsx";
import { MemorySwitches } from "./memory-switches.tsx";
import { fixedMemorySummary, fixedSections, useMemoryPersonName } from "./memory-texts.ts";
import { ProjectMemoryGroups } from "./project-memory-groups.tsx";

const examples = [
  "My dog’s name is Beans",
  "Keep lists under five things",
  "I work Pacific time hours",
  "I’m learning Japanese",
  "Call me Robin",
];

/**
 * The order here is the order of the sections on the page. An entry whose section is neither here
 * nor in `fixedSections` gets no row, so a new kind of entry has to be added to one of them.
 */
const listed = ["topic", "area", "person", "project"] as const;

export function MemoryOverview() {
  // Entries are tested before the error further down, so a failed refetch keeps showing the
  // entries already loaded.
  const { data: entries, error } = useMemoryEntries();
  // Stays undefined until entries arrive. The hint at the end tests for a length of exactly 0, so
  // it appears neither during loading nor after a failed load.
  const others = entries?.filter(({ section }) => listed.some((one) => one === section));
  return (
    <>
      <MemorySwitches />
      <SettingsSection id="memory.entries" title="You">
        {entries ? (
          <FixedEntries entries={entries} />
        ) : error ? (
          <p role="alert" className="text-danger-text">
            {describeError(error).message}
          </p>
        ) : (
          <Spinner label="Loading memory" className="text-muted" />
        )}
      </SettingsSection>
      {listed.map((section) => {
        const ofSection = others?.filter((entry) => entry.section === section) ?? [];
        if (ofSection.length === 0) return null;
        return (
          <SettingsSection key={section} title={MEMORY_SECTION_TITLES[section]}>
            {section === "project" ? (
              <ProjectMemoryGroups entries={ofSection} />
            ) : (
              ofSection.map((entry) => <MemoryEntryRow key={entry.id} {...rowOf(entry)} />)
            )}
          </SettingsSection>
        );
      })}
      {others?.length === 0 && (
        <p className="text-muted">
          Topics, areas, people and project notes show up here as Velmora learns about them from
          your chats, or tell it something below.
        </p>
      )}
      <MemoryBar label="Tell Velmora something to remember" placeholders={examples} />
    </>
  );
}

const rowOf = (entry: MemoryEntry) => ({
  id: entry.id,
  title: entry.title,
  summary: entry.summary,
  entry,
});

/**
 * Goes through `fixedSections` rather than the entries, so both rows appear even when nothing is
 * written yet. A section without an entry uses its own name as the id, such as "profile", which
 * `findMemoryEntry` accepts in place of an entry's id.
 */
function FixedEntries({ entries }: { entries: readonly MemoryEntry[] }) {
  const name = useMemoryPersonName();
  return fixedSections.map((section) => {
    const entry = entries.find((one) => one.section === section);
    return (
      <MemoryEntryRow
        key={section}
        id={entry?.id ?? section}
        title={section === "preferences" ? "Preferences" : "Profile"}
        summary={fixedMemorySummary(section, name)}
        entry={entry}
      />
    );
  });
}
