/*
 * Checks how ProjectRepo orders, counts and deletes projects, on a new in-memory database with one
 * user. The tests move the clock by assigning to the shared variable that the repo's time function
 * reads, so updates get distinct times.
 */
import { beforeEach, expect, test } from "vitest";
import { SessionRepo } from "../sessions/session-repo.ts";
import type { Database } from "../store/database.ts";
import { openDatabase } from "../store/open-database.ts";
import { ProjectRepo } from "./project-repo.ts";

let database: Database;
let now: number;
let projects: ProjectRepo;

beforeEach(() => {
  database = openDatabase(":memory:");
  now = 1_000;
  projects = new ProjectRepo(database, () => now);
  database.exec(`
    INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
      VALUES ('ada', 'ada', 'user', '', 1, 1)`);
});

/**
 * Without a user the key is left out altogether, which makes a project that belongs to nobody.
 */
const create = (name: string, userId?: string) =>
  projects.create({ name, description: "", ...(userId ? { userId } : {}) });

test("changes move a project up among the recently updated, a pin doesn't", async () => {
  const site = await create("Site", "ada");
  const shop = await create("Shop", "ada");
  const nobodys = await create("Old");
  const names = async (userId?: string) => (await projects.list(userId)).map(({ name }) => name);

  now = 2_000;
  // Only pinnedAt takes the new time; updatedAt stays at 1_000, so unpinning gives back exactly
  // the project as it was created.
  expect(await projects.update(site.id, { pinned: true })).toEqual({ ...site, pinnedAt: 2_000 });
  expect(await projects.update(site.id, { pinned: false })).toEqual(site);
  expect(await projects.update(site.id, {})).toEqual(site);
  await projects.touch(shop.id);
  // Shop was touched at 2_000, while Site still counts as updated at 1_000 despite its pin.
  expect(await names("ada")).toEqual(["Shop", "Site"]);
  now = 3_000;
  const changed = await projects.update(site.id, { instructions: "Be brief." });
  expect(changed).toEqual({ ...site, instructions: "Be brief.", updatedAt: 3_000 });
  // Without a user the list holds everybody's projects, here updated at 3_000, 2_000 and 1_000.
  expect(await names()).toEqual(["Site", "Shop", "Old"]);

  expect(await projects.ownerOf(site.id)).toBe("ada");
  expect(await projects.ownerOf(nobodys.id)).toBeNull();
  expect(await projects.ownerOf("gone")).toBeUndefined();
  await expect(projects.update("gone", { name: "x" })).rejects.toThrow("Project not found");
});

test("the list counts what people see in a project, and deleting it keeps the sessions", async () => {
  const { id: projectId } = await create("Site", "ada");
  await create("Empty", "ada");
  const sessions = new SessionRepo(database);
  // Of the four sessions made here only this one is counted: the others are archived, the child of
  // another session, or temporary.
  const seen = await sessions.create({ mode: "chat", projectId });
  const archived = await sessions.create({ mode: "chat", projectId });
  await sessions.patchQuietly(archived.id, { archivedAt: 1 });
  await sessions.create({ mode: "chat", projectId, parentSessionId: seen.id });
  await sessions.create({ mode: "chat", projectId, temporary: "private" });
  database.run(
    `INSERT INTO files (id, project_id, blob, name, mime, size, kind, created_at)
      VALUES ('f', ?, 'b', 'a.txt', 'text/plain', 1, 'project', 1)`,
    projectId,
  );
  const counts = (await projects.list("ada")).map(({ name, fileCount, sessionCount }) => [
    name,
    fileCount,
    sessionCount,
  ]);
  // Sorted by the test, because list orders by the update time alone and these two projects may
  // share it.
  expect(counts.sort()).toEqual([
    ["Empty", 0, 0],
    ["Site", 1, 1],
  ]);

  await projects.delete(projectId);
  expect(await sessions.get(seen.id)).toMatchObject({ projectId: null });
  expect(database.all("SELECT id FROM files")).toEqual([]);
});
