/*
 * Lays out memory and new material as one text for a model that is to change memory. The person's
 * projects come first, with the ids that project entries need, then each entry with its id so that
 * an op can refer to it, then the material in its own element.
 */
import type { MemoryEntry } from "@velmora/protocol/memory";
import { escapeTags } from "@velmora/protocol/tags";
import { cutText } from "../cut-text.ts";
import type { MemoryProject } from "./memory-repo.ts";

const MEMORY_CHARS = 60_000;

/** What a model is given to change memory from. */
export type MaterialTag = "transcript" | `document name="${string}"`;

/** The person's memory as it is, and the material that may change it. */
export function memoryMaterial(
  entries: readonly MemoryEntry[],
  projects: readonly MemoryProject[],
  tag: MaterialTag,
  text: string,
): string {
  // A closing tag carries no attributes: `document name="cv"` is closed as `document`.
  const [element] = tag.split(" ");
  return `<memory>
${renderMemory(entries, projects)}
</memory>

<${tag}>
${escapeTags(text)}
</${element}>`;
}

function renderMemory(entries: readonly MemoryEntry[], projects: readonly MemoryProject[]): string {
  const names = new Map(projects.map(({ id, name }) => [id, name]));
  const all = entries.map((entry) => renderEntry(entry, names)).join("\n\n") || "(empty)";
  // Counts the rendered entries, headings and escapes included, but not the project list. The
  // entries given last are the ones lost.
  const shown =
    all.length > MEMORY_CHARS
      ? `${cutText(all, MEMORY_CHARS)}\n[… the rest of memory is left out]`
      : all;
  if (projects.length === 0) return shown;
  const lines = projects.map(({ id, name }) => `- id: ${id} | ${escapeTags(name)}`);
  return ["Their Velmora projects (for `project` entries):", ...lines, "", shown].join("\n");
}

function renderEntry(entry: MemoryEntry, projectNames: ReadonlyMap<string, string>): string {
  const { id, section, title, summary, details, projectId } = entry;
  // A project that isn't in the list is shown with its id in place of the name.
  const project =
    projectId === null
      ? ""
      : ` | project: ${projectId} (${escapeTags(projectNames.get(projectId) ?? projectId)})`;
  return `### id: ${id} | ${section} | ${escapeTags(title)}${project}
Summary: ${escapeTags(summary)}
Details:
${escapeTags(details) || "(none)"}`;
}
