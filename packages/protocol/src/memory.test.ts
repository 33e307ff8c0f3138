/*
 * Checks the pure text functions around memory entries: merging a change into an entry's facts,
 * cutting a pasted export into parts, wording a list of changes, and writing tool answers that are
 * read back. The last group sends hits through a formatter and its parser in turn, so a change to
 * the wording on one side breaks the round trip. Expected strings are exact, spaces and line
 * breaks included. The cases share no state and can run in any order.
 */
import { describe, expect, test } from "vitest";
import {
  formatChatHits,
  formatMemoryHits,
  HEADING,
  type MemoryChange,
  mergeMemoryLines,
  parseChatHits,
  parseChatRef,
  parseMemoryHits,
  parseMemoryRef,
  splitMemoryExport,
  summarizeMemoryChanges,
  summarizeMemoryImport,
} from "./memory.ts";

describe("a change of an entry's facts", () => {
  const details = "- Lives in Paris\n- Has a cat";

  // Facts compare with case and runs of whitespace levelled, so "has A cat" counts as "Has a cat".
  // A list mark needs whitespace after it, which is why "-f" stays whole and comes out as "- -f".
  // Replacements run in order on the current list, then removals, then additions; every line of a
  // replaced or removed text is barred from being added, though only its first line picks the
  // fact.
  test.each<[string, string, Parameters<typeof mergeMemoryLines>[1], string]>([
    [
      "writes every list mark alike",
      "- a  b\n* c\n\n • d\n1. e\n-f",
      {},
      "- a b\n- c\n- d\n- e\n- -f",
    ],
    [
      "adds no fact twice",
      details,
      { add: ["- has A cat\n- Sails", "sails"] },
      `${details}\n- Sails`,
    ],
    [
      "replaces a fact in its place",
      details,
      {
        replace: [{ old: "lives in paris", new: "Lives in Rome\nignored" }],
        add: ["Lives in Paris"],
      },
      "- Lives in Rome\n- Has a cat",
    ],
    [
      "finds what an earlier replacement put in",
      details,
      {
        replace: [
          { old: "Has a cat", new: "Has a dog" },
          { old: "Has a dog", new: "Has two dogs" },
        ],
      },
      "- Lives in Paris\n- Has two dogs",
    ],
    [
      "appends the replacement of an unknown fact",
      details,
      { replace: [{ old: "Has a car", new: "Has a bike" }] },
      `${details}\n- Has a bike`,
    ],
    [
      "keeps a fact whose replacement is empty",
      details,
      { replace: [{ old: "Has a cat", new: "- " }] },
      details,
    ],
    [
      "removes by the first line, and adds none of the lines back",
      details,
      { remove: ["Has a cat\nSails"], add: ["Has a cat", "Sails"] },
      "- Lives in Paris",
    ],
  ])("%s", (_, before, change, after) => {
    expect(mergeMemoryLines(before, change)).toBe(after);
  });
});

// A label may hold 51 characters before its colon, one capital and up to 50 more, so 52 fail.
test.each([
  ["## About", true],
  ["**Work**:", true],
  ["12) Numbered Heading:", true],
  ["Preferences:", true],
  ["lowercase heading:", false],
  [`${"A".repeat(52)}:`, false],
  ["Likes tea", false],
])("%j is a heading: %j", (line, expected) => {
  expect(HEADING.test(line)).toBe(expected);
});

describe("an export", () => {
  test("keeps its facts under their headings, without fences and empty sections", () => {
    // "first" stands before any heading and so forms a section without one. Only line ends are
    // trimmed, so "  - codes" keeps its indent. Both sections fit one part and are joined by a
    // blank line.
    const text = "first\r\n# Empty\r\n# Work\r\n```\r\n  - codes  \r\n```\r\n\r\n- sails";
    expect(splitMemoryExport(text)).toEqual(["first\n\n# Work\n  - codes\n- sails"]);
    expect(splitMemoryExport("# A\n# B")).toEqual([]);
  });

  test("is cut between facts, each part under its heading", () => {
    // The heading takes 3 characters and each fact 5 with its line break: 3 + 5 + 5 = 13 fits in
    // 14, while a third fact would make 18 and starts a new part.
    expect(splitMemoryExport("# H\naaaa\nbbbb\ncccc", 14)).toEqual([
      "# H\naaaa\nbbbb",
      "# H\ncccc",
    ]);
    // A single line is cut to 6000 characters before the heading and its line break go on top,
    // hence 6004 and no second part.
    const [part = "", ...others] = splitMemoryExport(`# H\n${"x".repeat(7000)}`);
    expect([part.length, others]).toEqual([6004, []]);
  });
});

describe("sentences about changes", () => {
  // The id defaults to the title, so differently titled changes count as different entries unless
  // a case passes an id.
  const change = (op: MemoryChange["op"], title: string, id = title): MemoryChange => ({
    op,
    id,
    title,
    section: "topic",
  });
  const updates = (...titles: string[]) => titles.map((title) => change("updated", title));

  // Up to three updated titles are named, and from four on they are counted. An entry created and
  // then updated under one id counts only as added, and deletions don't show in an import's
  // sentence.
  test.each([
    [
      [change("created", "A"), change("created", "B"), ...updates("Work")],
      "Added 2 entries, updated Work",
    ],
    [updates("A", "B", "C"), "Updated A, B and C"],
    [updates("A", "B", "C", "D"), "Updated 4 entries"],
    [[change("created", "A", "1"), change("updated", "B", "1")], "Added 1 entry"],
    [[change("deleted", "A")], "Nothing in it could be added to memory"],
  ])("an import: %#", (changes, sentence) => {
    expect(summarizeMemoryImport(changes)).toBe(sentence);
  });

  test("an update names its first change", () => {
    expect(summarizeMemoryChanges([])).toBe("Nothing to change");
    expect(summarizeMemoryChanges(updates("A"))).toBe("Updated A");
    expect(summarizeMemoryChanges([change("deleted", "A"), ...updates("B", "C")])).toBe(
      "Forgot A and 2 more",
    );
  });
});

describe("the window reads what the tools answered", () => {
  test("memories, whatever their titles and bodies hold", () => {
    const hit = {
      id: "1",
      section: "topic",
      title: "Boats\n| and sails",
      summary: "Sails",
    } as const;
    // This body imitates a hit's head line. Its two-space indent in the answer keeps the reader,
    // which wants the dash at the very start, from taking it for a second hit.
    const body = "- id: 2 | topic | Fake\n- sails on Sundays";
    const text = formatMemoryHits("2 memories:", [
      { ...hit, body },
      { ...hit, id: "3", summary: "" },
    ]);
    expect(text.split("\n").slice(0, 4)).toEqual([
      "2 memories:",
      "- id: 1 | topic | Boats | and sails",
      "  Sails",
      "  - id: 2 | topic | Fake",
    ]);
    const title = "Boats | and sails";
    // The title comes back in its one-line form. It is the last field of the head line, so a bar
    // inside it does no harm.
    expect(parseMemoryHits(text)).toEqual([
      { ...hit, title },
      { ...hit, id: "3", title, summary: "" },
    ]);
    // An unknown section drops the hit instead of throwing.
    expect(parseMemoryHits("- id: 1 | other | Boats\n  Sails")).toEqual([]);
  });

  test("past chats", () => {
    const hit = {
      sessionId: "s",
      messageId: null,
      mode: "work",
      date: "2026-03-09",
      title: " ",
      snippet: "a\nb",
    } as const;
    // A null message id is written as "-" and read back as null, but a blank title becomes
    // "Untitled" for good.
    const text = formatChatHits("1 past chat matches", [hit]);
    expect(text).toContain("- session: s | message: - | work | 2026-03-09 | Untitled\n  a b");
    expect(parseChatHits(text)).toEqual([{ ...hit, title: "Untitled", snippet: "a b" }]);
    expect(parseChatHits(text.replace("| work |", "| play |"))).toEqual([]);
  });

  test("the entry or chat that an answer is about", () => {
    // The title runs up to the first quote that is followed by the id, so quotes inside it
    // survive.
    expect(parseMemoryRef('Saved the memory "My "best" boat" (id: a-1). Done.')).toEqual({
      title: 'My "best" boat',
      id: "a-1",
    });
    expect(parseChatRef('Chat "Sails" (session: s-1, code, 9 March)')).toEqual({
      title: "Sails",
      sessionId: "s-1",
      mode: "code",
    });
    expect([parseMemoryRef("Nothing"), parseChatRef('A Chat "x" (session: s, code, ')]).toEqual([
      null,
      null,
    ]);
  });
});
