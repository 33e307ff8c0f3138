/*
 * Writes the text about the person that a conversation's model gets at the start. Entries are
 * first filtered by privacy, content and project, then split: preferences become a block of
 * instructions, while the profile, the project's notes and a list of the others form a background
 * block. Each part has its own limit, which depends on the tier, and says when something was left
 * out. Stored text is escaped on its way in, so that it can't open or close one of these blocks.
 */
import { isFixedMemorySection, type MemoryEntry } from "@velmora/protocol/memory";
import type { PromptTier } from "@velmora/protocol/models";
import { escapeTags } from "@velmora/protocol/tags";
import { cutText } from "../cut-text.ts";
import { type MemoryProject, SECTION_ORDER, visibleIn } from "./memory-repo.ts";

export interface DigestRequest {
  readonly tier: PromptTier;
  /** Whether the request offers a tool of that name. */
  readonly has: (toolName: string) => boolean;
  /** What the person is called; may be empty. */
  readonly name: string;
  /** Whether private topics may be shown. */
  readonly sensitive: boolean;
  /**
   * Null outside a project; then the notes of all projects are left out.
   */
  readonly project: MemoryProject | null;
}

/** How many characters of each there may be; of other entries also how many lines. */
const DIGEST_LIMITS = {
  full: { preferences: 4_000, profile: 2_500, project: 2_500, entries: 40, listChars: 4_000 },
  compact: { preferences: 900, profile: 500, project: 400, entries: 8, listChars: 700 },
};

/** What a conversation's model is told about the person from the start, or null. */
export function memoryDigest(
  entries: readonly MemoryEntry[],
  { tier, has, name: calledName, sensitive, project }: DigestRequest,
): string | null {
  // Every tier but "compact" gets the full limits.
  const limits = DIGEST_LIMITS[tier === "compact" ? "compact" : "full"];
  // Escaped once, here; `projectPart` gets this name and must not escape it again.
  const name = escapeTags(calledName || "the person");
  // An emptied fixed entry still exists in the store, so blank ones have to be dropped here or
  // they would leave a heading with nothing under it.
  const usable = entries.filter(
    (entry) =>
      (sensitive || !entry.sensitive) &&
      (entry.details.trim() !== "" || entry.summary.trim() !== "") &&
      visibleIn(entry, project?.id ?? null),
  );
  const preferences = usable.find(({ section }) => section === "preferences");
  const profile = usable.find(({ section }) => section === "profile");
  const notes = usable.filter(({ section }) => section === "project");
  const others = usable.filter(
    ({ section }) => section !== "project" && !isFixedMemorySection(section),
  );

  const instructions = preferences && [
    '<user_instructions source="memory">',
    `How ${name} wants you to respond, saved from earlier conversations. These are their standing instructions: follow them in every reply, starting with the first one, whatever it is about, without being reminded.`,
    bodyOf(preferences, limits.preferences),
    "</user_instructions>",
  ];
  // A part that doesn't apply is undefined, null or false, and the filter on strings removes it.
  // If none is left, the whole memory block is omitted.
  const parts = [
    profile && `## Profile: who ${name} is\n${bodyOf(profile, limits.profile)}`,
    project && notes.length > 0 && projectPart(notes, project, name, limits.project),
    others.length > 0 && listPart(others, limits, has),
  ].filter((part) => typeof part === "string");
  const memory = parts.length > 0 && [
    "<memory>",
    `What Velmora knows about ${name} from earlier conversations, as background. Use it when it is relevant to what they ask; don't list what you know about them, and don't mention memory unless they ask about it.`,
    "",
    parts.join("\n\n"),
    "</memory>",
  ];
  const blocks = [instructions, memory].flatMap((lines) => (lines ? [lines.join("\n")] : []));
  return blocks.length > 0 ? blocks.join("\n\n") : null;
}

/**
 * Gives the details, or the summary when there are none, in about `room` characters. The length is
 * measured and cut before escaping, so a cut can't split an escaped character.
 */
function bodyOf({ details, summary }: MemoryEntry, room: number): string {
  const body = details.trim() || summary;
  if (body.length <= room) return escapeTags(body);
  const cut = cutText(body, room);
  // Drops the line that the cut may have split: "- ab\n- cd" with room for 7 is cut to "- ab\n- "
  // and becomes "- ab" and the mark. Text without a line break keeps its cut end, since nothing
  // else would be left.
  const lastBreak = cut.lastIndexOf("\n");
  return escapeTags(`${lastBreak < 0 ? cut : cut.slice(0, lastBreak)}\n[…]`);
}

function projectPart(
  notes: readonly MemoryEntry[],
  project: MemoryProject,
  name: string,
  most: number,
): string {
  // Shared by all notes in the order given, so earlier notes are shown in full before later ones
  // get anything. Titles and summaries don't count towards it.
  let room = most;
  const texts = notes.flatMap((note) => {
    const body = room > 0 ? bodyOf(note, room) : "[MemoryView shows the details.]";
    // Takes off the full length even when the body was cut. Details that didn't fit therefore
    // bring the room below zero, and the notes after them get only the pointer to MemoryView.
    room -= note.details.length;
    const head = `### ${escapeTags(note.title)} (id ${note.id})`;
    return note.summary === "" ? [head, body] : [head, escapeTags(note.summary), body];
  });
  const heading = `## This project, ${escapeTags(project.name)}: what ${name} keeps about it`;
  return [heading, ...texts].join("\n");
}

function listPart(
  entries: readonly MemoryEntry[],
  { entries: mostLines, listChars }: { readonly entries: number; readonly listChars: number },
  has: DigestRequest["has"],
): string {
  // Sections come in their fixed order, and within each the newest entry first, so the list loses
  // the last sections and their oldest entries first.
  const place = ({ section }: MemoryEntry) => SECTION_ORDER.indexOf(section);
  const lines = entries
    .toSorted((a, b) => place(a) - place(b) || b.updatedAt - a.updatedAt)
    .map(({ section, title, summary, id }) => {
      const about = summary === "" ? "" : `: ${escapeTags(summary)}`;
      return `- ${section}: ${escapeTags(title)}${about} (id ${id})`;
    });
  const taken: string[] = [];
  let chars = 0;
  for (const line of lines) {
    // Stops at the first line that doesn't fit instead of trying shorter ones, so what is missing
    // is always the tail. With lines of 1,500 characters and a limit of 4,000, two take 3,002 with
    // their breaks and the third ends the list.
    if (taken.length >= mostLines || chars + line.length > listChars) break;
    taken.push(line);
    chars += line.length + 1;
  }
  const missing = lines.length - taken.length;
  const more = `[${missing} more${has("MemorySearch") ? "; MemorySearch finds them" : ""}.]`;
  return [
    "## Other memories",
    ...taken,
    ...(missing > 0 ? [more] : []),
    ...(has("MemoryView") ? ["MemoryView shows their details."] : []),
  ].join("\n");
}
