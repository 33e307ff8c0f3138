/*
 * Runs the artifact store against a fresh in-memory database for every test, with a clock that
 * stands still until a test moves `now`. Stored versions and paging are checked through rows that
 * the setup and the `create` helper put in place. Page reports live only in the store's memory, so
 * those tests use artifact and session ids that have no rows behind them.
 */
import { beforeEach, describe, expect, test } from "vitest";
import { openDatabase } from "../store/open-database.ts";
import { ArtifactRepo, type NewArtifact } from "./artifact-repo.ts";

let now: number;
let artifacts: ArtifactRepo;
beforeEach(() => {
  now = 1;
  const database = openDatabase(":memory:");
  artifacts = new ArtifactRepo(database, () => now);
  // Listing joins sessions, so the owners and conversations must exist first. Ada has a normal and
  // a temporary session, Ben a normal one.
  database.exec(`
    INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
      VALUES ('ada', 'ada', 'user', '', 1, 1), ('ben', 'ben', 'user', '', 1, 1);
    INSERT INTO sessions (id, user_id, title, temporary, mode, created_at, updated_at) VALUES
      ('s', 'ada', 'Talk', NULL, 'chat', 1, 1), ('hidden', 'ada', '', 'private', 'chat', 1, 1),
      ('other', 'ben', '', NULL, 'chat', 1, 1);
  `);
});

const create = (identifier: string, given: Partial<NewArtifact> = {}) =>
  artifacts.create({
    sessionId: "s",
    identifier,
    type: "html",
    title: identifier,
    language: null,
    content: "<p>1</p>",
    messageId: "m1",
    ...given,
  });

test("each version is kept, and the artifact shows its latest", async () => {
  const { id } = await create("page");
  await create("second");
  now = 2;
  const row = await artifacts.findByIdentifier("s", "page");
  const added = await artifacts.addVersion(row ?? { id: "" }, "<p>2</p>", null, { title: "New" });
  expect(added).toEqual({
    id,
    sessionId: "s",
    identifier: "page",
    type: "html",
    title: "New",
    language: null,
    version: 2,
    versions: 2,
    updatedAt: 2,
  });
  expect((await artifacts.latest(id)).content).toBe("<p>2</p>");
  expect(await artifacts.get(id)).toMatchObject({ summary: added, content: { version: 2 } });
  // An older version changes only `version` in the summary: the title is still "New" and
  // `versions` is still 2.
  expect(await artifacts.get(id, 1)).toEqual({
    summary: { ...added, version: 1 },
    content: { artifactId: id, version: 1, content: "<p>1</p>", messageId: "m1", createdAt: 1 },
  });
  expect([await artifacts.get(id, 3), await artifacts.get("none")]).toEqual([undefined, undefined]);
  // Both were created at 1, so the order of insertion decides, and the later update of "page"
  // doesn't move it.
  expect((await artifacts.list("s")).map(({ identifier }) => identifier)).toEqual([
    "page",
    "second",
  ]);
  await expect(artifacts.addVersion({ id: "none" }, "", null)).rejects.toThrow(
    "Artifact has no versions",
  );
});

test("a person pages through their own artifacts, also those of one moment", async () => {
  await create("hidden", { sessionId: "hidden" });
  await create("other", { sessionId: "other" });
  // All three share the moment 1, so only their ids order them. The ids are generated, which is
  // why the expected order is sorted here and reversed below.
  const same = [await create("a"), await create("b"), await create("c", { type: "code" })];
  now = 2;
  const newest = await create("d");
  const ids = same.map(({ id }) => id).sort();
  // Takes "d" and one of the three, so the cursor falls in the middle of a moment.
  const first = await artifacts.listForUser("ada", { limit: 2 });
  expect(first.items[0]).toEqual({ ...newest, sessionTitle: "Talk", sessionMode: "chat" });
  // What changes meanwhile moves to the front and doesn't shift the next page.
  now = 3;
  await artifacts.addVersion(newest, "", null);
  const second = await artifacts.listForUser("ada", { limit: 2, cursor: first.nextCursor });
  const read = [...first.items, ...second.items].map(({ id }) => id);
  expect(read).toEqual([newest.id, ...ids.reverse()]);
  // Exactly two rows were left for a limit of 2, so there is no further page.
  expect(second.nextCursor).toBeNull();
  const code = await artifacts.listForUser("ada", { limit: 5, type: "code" });
  expect(code.items.map(({ identifier }) => identifier)).toEqual(["c"]);
});

describe("what pages report", () => {
  // Moves the clock before each report, so that an accepted one can be told by its `at`, and
  // answers the state that is held afterwards.
  const report = (state: string, version: number, initial?: boolean) => {
    now++;
    artifacts.setState("a", "s", version, state, initial);
    return artifacts.state("a")?.state;
  };

  test("defaults and older versions don't replace what the person did", () => {
    expect(report("default", 2, true)).toBe("default");
    expect(report("chosen", 2)).toBe("chosen");
    const { at } = artifacts.state("a") ?? {};
    // A default of the same version, a report of an older one and a repeated state are all
    // dropped, and `at` stays as it was.
    expect([report("default", 2, true), report("old", 1), report("chosen", 2)]).toEqual([
      "chosen",
      "chosen",
      "chosen",
    ]);
    expect(artifacts.state("a")?.at).toBe(at);
    expect(report("default", 3, true)).toBe("default");
  });

  test("the model is told what it doesn't know yet, the oldest first", () => {
    // Reported at 1, before `report` moves the clock to 2, so it comes first.
    artifacts.setState("late", "s", 1, "x");
    report("1", 1);
    artifacts.setState("elsewhere", "t", 1, "x");
    expect(artifacts.unseenStates("s").map(({ artifactId }) => artifactId)).toEqual(["late", "a"]);
    artifacts.markStateSeen("a");
    artifacts.markStateSeen("late");
    report("2", 1);
    expect(artifacts.unseenStates("s")).toMatchObject([{ state: "2", seen: "1" }]);
    // Back at the state that the model was shown last, so there is nothing to tell.
    report("1", 1);
    expect(artifacts.unseenStates("s")).toEqual([]);
    artifacts.forgetStates("s");
    expect([artifacts.state("a"), artifacts.state("elsewhere")?.state]).toEqual([undefined, "x"]);
  });
});
