/**
 * A person's memory: entries of facts that the agent reads in later conversations. The texts in
 * which the memory and past-chat tools answer the model are read back by the window, so writers
 * and readers stand side by side here.
 */
import { z } from "zod";
import { Mode } from "./settings.ts";

export const MEMORY_TITLE_MAX = 120;
export const MEMORY_SUMMARY_MAX = 300;
export const MEMORY_DETAILS_MAX = 24_000;

/** The size of one piece of an imported export. */
export const MEMORY_IMPORT_CHUNK_CHARS = 6000;

export const MemorySection = z.enum([
  "preferences",
  "profile",
  "topic",
  "area",
  "person",
  "project",
]);
export type MemorySection = z.infer<typeof MemorySection>;

/** The sections of which each person has one entry, under its fixed title. */
export const FIXED_MEMORY_TITLES = { preferences: "Preferences", profile: "Profile" } as const;

export const isFixedMemorySection = (
  section: MemorySection,
): section is keyof typeof FIXED_MEMORY_TITLES => section in FIXED_MEMORY_TITLES;

/** Headings of the other sections, in the order of the settings. */
export const MEMORY_SECTION_TITLES = {
  topic: "Topics",
  area: "Areas",
  person: "People",
  project: "Projects",
} as const;

/** Where an entry's latest change came from. */
export const MemorySource = z.enum(["chat", "background", "settings", "import"]);
export type MemorySource = z.infer<typeof MemorySource>;

export const MemoryEntry = z.object({
  id: z.string(),
  section: MemorySection,
  title: z.string(),
  summary: z.string(),
  /** A Markdown list, one fact a line. */
  details: z.string(),
  /** The project whose conversations alone read a `project` entry. */
  projectId: z.string().nullable(),
  /** About health, religion and the like: used only while the person permits it. */
  sensitive: z.boolean(),
  source: MemorySource,
  sourceSessionId: z.string().nullable(),
  createdAt: z.number(),
  updatedAt: z.number(),
});
export type MemoryEntry = z.infer<typeof MemoryEntry>;

export const MemoryChange = z.object({
  op: z.enum(["created", "updated", "deleted"]),
  id: z.string(),
  title: z.string(),
  section: MemorySection,
});
export type MemoryChange = z.infer<typeof MemoryChange>;

// ---- An entry's facts ----

export const memoryLines = (details: string): string[] =>
  details
    .split("\n")
    .map((line) => line.replace(/^\s*(?:[-*•]|\d+[.)])\s+/, "").trim())
    .filter((line) => line !== "");

export const memoryDetails = (facts: readonly string[]): string =>
  facts
    .map(oneLine)
    .filter((fact) => fact !== "")
    .map((fact) => `- ${fact}`)
    .join("\n");

export const sameLine = (a: string, b: string) => comparable(a) === comparable(b);

const comparable = (fact: string) => oneLine(fact).toLowerCase();

export interface MemoryLineChange {
  readonly add?: readonly string[];
  readonly replace?: readonly { readonly old: string; readonly new: string }[];
  readonly remove?: readonly string[];
}

/**
 * Applies a model's change to an entry's details fact by fact, so that facts it didn't name stay
 * as they are. What the change replaces or removes, it can't add back.
 */
export function mergeMemoryLines(details: string, change: MemoryLineChange): string {
  const { add = [], replace = [], remove = [] } = change;
  let lines = memoryLines(details);
  const facts = lines.map(comparable);
  const additions: string[] = [];

  for (const { old, new: fresh } of replace) {
    const [target = ""] = memoryLines(old);
    const [line] = memoryLines(fresh);
    if (line === undefined) continue;
    const place = facts.indexOf(comparable(target));
    if (place < 0) {
      additions.push(line);
    } else {
      lines[place] = line;
      facts[place] = comparable(line);
    }
  }

  const removed = new Set(remove.flatMap((text) => memoryLines(text).slice(0, 1)).map(comparable));
  lines = lines.filter((line) => !removed.has(comparable(line)));

  const gone = [...replace.map(({ old }) => old), ...remove].flatMap(memoryLines);
  const known = new Set([...lines, ...gone].map(comparable));
  for (const line of [...additions, ...add.flatMap(memoryLines)]) {
    if (known.has(comparable(line))) continue;
    known.add(comparable(line));
    lines.push(line);
  }
  return memoryDetails(lines);
}

// ---- Import of another assistant's memory ----

/** A heading line of an export: Markdown, a bold line, or a capitalized label. */
export const HEADING =
  /^\s*(?:#{1,6}\s+\S.*|\*\*[^*]+\*\*:?|\d{1,2}[.)]\s+[A-Z][\w &/,'-]{0,50}:?|[A-Z][\w &/,'-]{0,50}:)\s*$/;

/** Cuts a pasted export into parts that can be merged one at a time, each fact under its heading. */
export function splitMemoryExport(text: string, most = MEMORY_IMPORT_CHUNK_CHARS): string[] {
  const parts: string[] = [];
  for (const piece of exportSections(text).flatMap((section) => sectionPieces(section, most))) {
    const last = parts.at(-1);
    if (last !== undefined && last.length + piece.length + 2 <= most) {
      parts[parts.length - 1] = `${last}\n\n${piece}`;
    } else {
      parts.push(piece);
    }
  }
  return parts;
}

interface ExportSection {
  readonly heading: string;
  readonly lines: string[];
}

function exportSections(text: string): ExportSection[] {
  const sections: ExportSection[] = [];
  for (const raw of text.split(/\r\n?|\n/)) {
    const line = raw.trimEnd();
    if (line === "" || /^\s*```/.test(line)) continue;
    if (line.length < 80 && HEADING.test(line)) {
      sections.push({ heading: line.trim(), lines: [] });
      continue;
    }
    if (sections.length === 0) sections.push({ heading: "", lines: [] });
    sections.at(-1)?.lines.push(line);
  }
  return sections;
}

function sectionPieces({ heading, lines }: ExportSection, most: number): string[] {
  const runs: string[][] = [];
  let size = heading.length;
  for (const line of lines.map((whole) => whole.slice(0, most))) {
    if (runs.length === 0 || size + line.length + 1 > most) {
      runs.push([]);
      size = heading.length;
    }
    runs.at(-1)?.push(line);
    size += line.length + 1;
  }
  return runs.map((run) => (heading === "" ? run : [heading, ...run]).join("\n"));
}

/** What an import changed, as a sentence without its full stop. */
export function summarizeMemoryImport(changes: readonly MemoryChange[]): string {
  const added = new Map<string, string>();
  const updated = new Map<string, string>();
  for (const { op, id, title } of changes) {
    if (op === "created") added.set(id, title);
    if (op === "updated" && !added.has(id)) updated.set(id, title);
  }
  const phrases: string[] = [];
  if (added.size > 0) phrases.push(`added ${added.size} ${added.size === 1 ? "entry" : "entries"}`);
  if (updated.size > 0) phrases.push(`updated ${listTitles([...updated.values()])}`);
  if (phrases.length === 0) return "Nothing in it could be added to memory";
  const sentence = phrases.join(", ");
  return sentence.charAt(0).toUpperCase() + sentence.slice(1);
}

function listTitles(titles: readonly string[]): string {
  if (titles.length > 3) return `${titles.length} entries`;
  if (titles.length === 1) return titles.join();
  return `${titles.slice(0, -1).join(", ")} and ${titles.at(-1)}`;
}

// ---- What the tools answer, and how the window reads it back ----

export const oneLine = (text: string) => text.replace(/\s+/g, " ").trim();

export const indent = (text: string) =>
  text
    .split("\n")
    .map((line) => `  ${line}`)
    .join("\n");

export type MemoryHit = Pick<MemoryEntry, "id" | "section" | "title" | "summary">;

export function formatMemoryHits(
  header: string,
  hits: readonly (MemoryHit & { readonly body?: string })[],
): string {
  const texts = hits.map(({ id, section, title, summary, body }) => {
    const head = `- id: ${id} | ${section} | ${oneLine(title)}\n  ${oneLine(summary)}`;
    return body === undefined ? head : `${head}\n${indent(body)}`;
  });
  return [header, ...texts].join("\n");
}

export function parseMemoryHits(text: string): MemoryHit[] {
  return readHits(
    text,
    /^- id: (\S+) \| (\w+) \| (.+)$/,
    ([id = "", word, title = ""], summary) => {
      const section = MemorySection.safeParse(word);
      return section.success ? [{ id, section: section.data, title, summary }] : [];
    },
  );
}

export interface ChatHit {
  readonly sessionId: string;
  readonly messageId: string | null;
  readonly mode: Mode;
  /** A day, like 2026-03-09. */
  readonly date: string;
  readonly title: string;
  readonly snippet: string;
}

export function formatChatHits(header: string, hits: readonly ChatHit[]): string {
  const texts = hits.map(
    ({ sessionId, messageId, mode, date, title, snippet }) =>
      `- session: ${sessionId} | message: ${messageId ?? "-"} | ${mode} | ${date} | ` +
      `${oneLine(title) || "Untitled"}\n  ${oneLine(snippet)}`,
  );
  return [header, ...texts].join("\n");
}

export function parseChatHits(text: string): ChatHit[] {
  const head = /^- session: (\S+) \| message: (\S+) \| (\w+) \| (\S+) \| (.+)$/;
  return readHits(text, head, ([sessionId = "", message, word, date = "", title = ""], snippet) => {
    const mode = Mode.safeParse(word);
    if (!mode.success) return [];
    const messageId = message === undefined || message === "-" ? null : message;
    return [{ sessionId, messageId, mode: mode.data, date, title, snippet }];
  });
}

/** Finds the hits' head lines; the indented line after one holds its summary or snippet. */
function readHits<Hit>(
  text: string,
  head: RegExp,
  read: (fields: readonly string[], below: string) => Hit[],
): Hit[] {
  const lines = text.split("\n");
  return lines.flatMap((line, place) => {
    const match = head.exec(line);
    if (!match) return [];
    const next = lines[place + 1] ?? "";
    return read(match.slice(1), next.startsWith("  ") ? next.trim() : "");
  });
}

/** The entry that an answer of the update tool tells about. */
export function parseMemoryRef(text: string): { title: string; id: string } | null {
  const match = /the memory "(.+?)" \(id: ([^\s)]+)\)/.exec(text);
  return match ? { title: match[1] ?? "", id: match[2] ?? "" } : null;
}

/** The conversation that an answer of the past-chat reader shows. */
export function parseChatRef(
  text: string,
): { title: string; sessionId: string; mode: Mode } | null {
  const [, title = "", sessionId = "", word] =
    /^Chat "(.+?)" \(session: (\S+), (\w+), /.exec(text) ?? [];
  const mode = Mode.safeParse(word);
  return mode.success ? { title, sessionId, mode: mode.data } : null;
}

export function summarizeMemoryChanges(changes: readonly MemoryChange[]): string {
  const [first, ...others] = changes;
  if (!first) return "Nothing to change";
  const verb = { created: "Saved", updated: "Updated", deleted: "Forgot" }[first.op];
  const more = others.length > 0 ? ` and ${others.length} more` : "";
  return `${verb} ${first.title}${more}`;
}
