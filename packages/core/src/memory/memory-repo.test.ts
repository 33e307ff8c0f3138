/*
 * Runs `MemoryRepo` on the database of `scriptedMemory` and checks the rules that hold whoever
 * calls it: fixed sections stay single, notes stay with the person's own projects, people are kept
 * apart, and searches rank by where a word occurs. The projects used here, such as "boat", come
 * from that setup, and the clock moves only when a test moves it.
 */
import { expect, test } from "vitest";
import type { MemoryDraft } from "./memory-repo.ts";
import { scriptedMemory } from "./scripted-memory.ts";

const draft = (section: MemoryDraft["section"], title: string, more: Partial<MemoryDraft> = {}) =>
  ({ section, title, summary: "", details: "- A fact", source: "chat", ...more }) as const;

test("a person has one profile, which is emptied but never removed or moved", () => {
  const { repo } = scriptedMemory();
  const { id } = repo.create("ada", draft("profile", "Me"));
  // The second `create` turns into an update: the id stays, the details are replaced, and the
  // title "I" gives way to the fixed one.
  expect(repo.create("ada", draft("profile", "I", { details: "- Sails" }))).toMatchObject({
    id,
    title: "Profile",
    details: "- Sails",
  });
  expect(repo.update("ada", id, { section: "topic", source: "chat" })?.section).toBe("profile");
  // True means that the person had such an entry, not that its row is gone; the list below still
  // holds it, emptied.
  expect(repo.delete("ada", id)).toBe(true);
  expect(repo.list("ada")).toMatchObject([{ id, title: "Profile", details: "" }]);
});

test("notes belong to one of the person's own projects, or to all conversations", () => {
  const { repo, database } = scriptedMemory();
  const create = (title: string, projectId: string) =>
    repo.create("ada", draft("project", title, { projectId }));
  // "bens" isn't one of Ada's projects, so the note is kept as an area without a project instead
  // of being refused.
  expect(create("Foreign", "bens")).toMatchObject({ section: "area", projectId: null });
  const { id } = create("Mast", "boat");

  // Searches from another project, where a note of "boat" must not turn up.
  const search = { limit: 8, sensitive: false, projectId: "loft" };
  expect(repo.search("ada", "mast", search)).toEqual([]);
  database.run("DELETE FROM projects WHERE id = 'boat'");
  // The note outlives its project. Without a project id it is read as an area, which every
  // conversation can find.
  expect(repo.search("ada", "mast", search)).toMatchObject([{ id, section: "area" }]);
});

test("nobody reads or changes the entries of others", () => {
  const { repo } = scriptedMemory();
  const entry = repo.create("ada", draft("topic", "Chess"));
  // An entry of someone else looks just like one that doesn't exist: undefined or an empty list,
  // never an error.
  expect([repo.get("ben", entry.id), repo.getMany("ben", [entry.id])]).toEqual([undefined, []]);
  expect(repo.update("ben", entry.id, { title: "Go", source: "chat" })).toBeUndefined();
  expect(repo.delete("ben", entry.id)).toBe(false);
  expect(repo.list("ada")).toEqual([entry]);
});

test("a search weighs titles, summaries and details, and leaves out private topics", () => {
  const { repo, clock } = scriptedMemory();
  repo.create("ada", draft("topic", "Games", { summary: "Chess" }));
  repo.create("ada", draft("topic", "Chess", { details: "chess" }));
  repo.create("ada", draft("area", "Chess club", { sensitive: true }));
  repo.create("ada", draft("area", "Old chess set"));
  // Makes "New chess set" later than "Old chess set", which has the same score, so that the date
  // decides between them.
  clock.pass(1);
  repo.create("ada", draft("area", "New chess set"));
  const found = (query: string, limit = 8) =>
    repo
      .search("ada", query, { limit, sensitive: false, projectId: null })
      .map(({ title }) => title);
  // "Chess" scores 5 for its title and 1 for its details, the two sets 5 each, and "Games" 3 for
  // its summary. The private club would score 5 but is left out.
  expect(found("Chess?")).toEqual(["Chess", "New chess set", "Old chess set", "Games"]);
  // Neither letter counts as a word to look for, so the first two entries in list order come back,
  // topics before areas.
  expect(found("a b", 2)).toEqual(["Chess", "Games"]);
});
