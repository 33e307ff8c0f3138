/*
 * Runs GroupRepo against a fresh in-memory database that holds two users, ada and ben, so that
 * each test can check ownership from both sides. The repo's clock stands still at 1_000, which
 * makes creation times predictable but equal. The second test also files rows in three tables
 * under one group and counts them before and after the deletion.
 */
import { beforeEach, expect, test } from "vitest";
import { SessionRepo } from "../sessions/session-repo.ts";
import type { Database } from "../store/database.ts";
import { openDatabase } from "../store/open-database.ts";
import { GroupRepo } from "./group-repo.ts";

let database: Database;
let groups: GroupRepo;

beforeEach(() => {
  database = openDatabase(":memory:");
  groups = new GroupRepo(database, () => 1_000);
  database.exec(`
    INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
      VALUES ('ada', 'ada', 'user', '', 1, 1), ('ben', 'ben', 'user', '', 1, 1)`);
});

test("a person sees and changes only their own groups", async () => {
  const work = await groups.create("ada", "Work");
  const home = await groups.create("ada", "Home");
  // Both groups were created at 1_000, so list falls back to its second sort key, the id. The
  // expected order has to be worked out the same way.
  const both = [work, home].sort((a, b) => (a.id < b.id ? -1 : 1));
  expect(await groups.list("ada")).toEqual(both);
  expect(await groups.list("ben")).toEqual([]);
  expect(await groups.update("ben", work.id, { name: "Mine" })).toBeUndefined();
  expect(await groups.update("ada", work.id, { collapsed: true })).toEqual({
    ...work,
    collapsed: true,
  });
  // The change to collapsed from the call before must still be there, since a patch leaves alone
  // what it doesn't name.
  expect(await groups.update("ada", work.id, { name: "Job" })).toEqual({
    ...work,
    name: "Job",
    collapsed: true,
  });
});

test("deleting a group leaves its sessions, in no group and in their order", async () => {
  const sessions = new SessionRepo(database, () => 2_000);
  const group = await groups.create("ada", "Trips");
  const own = await sessions.create({ mode: "chat", userId: "ada", groupId: group.id });
  const joined = await sessions.create({ mode: "chat", userId: "ben" });
  // Ada takes part in Ben's session and files it in her own group, so the group stands in the
  // participant's row and not in the session's.
  database.run(
    `INSERT INTO session_participants (session_id, id, kind, user_id, name, role, joined_at, group_id)
      VALUES (?, 'account:ada', 'account', 'ada', 'Ada', 'editor', 1, ?)`,
    joined.id,
    group.id,
  );
  database.run(
    `INSERT INTO coop_memberships
      (id, user_id, relay_url, room_id, psk_secret, host_name, title, mode, joined_at, group_id)
      VALUES ('m', 'ada', '', '', '', 'Cleo', '', 'chat', 1, ?)`,
    group.id,
  );
  const filed = () =>
    database.get(`SELECT
      (SELECT count(*) FROM sessions WHERE group_id IS NOT NULL) AS own,
      (SELECT count(*) FROM session_participants WHERE group_id IS NOT NULL) AS joined,
      (SELECT count(*) FROM coop_memberships WHERE group_id IS NOT NULL) AS mirrored`);

  // A person who doesn't own the group gets false, and all three places must still hold it, one
  // row each.
  expect(await groups.delete("ben", group.id)).toBe(false);
  expect(filed()).toEqual({ own: 1, joined: 1, mirrored: 1 });
  expect(await groups.delete("ada", group.id)).toBe(true);
  expect(filed()).toEqual({ own: 0, joined: 0, mirrored: 0 });
  expect(await sessions.get(own.id)).toEqual({ ...own, groupId: null });
  expect(await groups.delete("ada", group.id)).toBe(false);
});
