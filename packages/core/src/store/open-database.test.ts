/*
 * Checks how a database file is opened and brought up to date, using real files in a fresh folder
 * per test and an in-memory database where no file is needed. The tests build an older, altered or
 * damaged state first, then open it and compare the rows and the names in `_migrations`.
 * Connections to a file are closed before it is opened again, so the second opening works from
 * what was stored.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { trialFolder } from "../trial-folder.ts";
import { Database } from "./database.ts";
import { migrations } from "./migrations.ts";
import { migrate, openDatabase } from "./open-database.ts";

let folder: string;
beforeEach(() => {
  folder = trialFolder();
});

/**
 * Sorting by rowid gives the order in which migrations were recorded. The primary key is text, so
 * it doesn't replace the rowid, and sorting by name could hide a wrong order.
 */
const applied = (database: Database) =>
  database
    .all<{ name: string }>("SELECT name FROM _migrations ORDER BY rowid")
    .map(({ name }) => name);

test("a database of the first builds comes up to date with its rows", () => {
  const path = join(folder, "data", "velmora.db");
  const old = new Database(path);
  // Stops after the first seven migrations, so the rows below are written to the tables as they
  // were then. Changing the order or number of those early migrations changes what this test
  // covers.
  migrate(old, migrations.slice(0, 7));
  // The `devices` row has no column list, so its six values must match that table's early shape
  // exactly. After the upgrade the same kind of insert needs seven.
  old.exec(`
    INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
      VALUES ('ada', 'ada', 'admin', '', 1, 1), ('ben', 'ben', 'user', '', 1, 1);
    INSERT INTO devices VALUES ('laptop', 'ada', 'Laptop', 'linux', 1, 2);
    INSERT INTO workspaces (id, user_id, kind, name, root, created_at, last_used_at)
      VALUES ('here', 'ada', 'local', 'Site', '/site', 1, 1),
        ('away', 'ada', 'codespace', 'Site', '/workspaces/site', 1, 1);
    INSERT INTO sessions (id, user_id, mode, created_at, updated_at) VALUES ('s', 'ada', 'chat', 1, 1);
    INSERT INTO messages (id, session_id, role, parts, search_text, created_at)
      VALUES ('m', 's', 'user', '[]', 'Crème brûlée', 1);
  `);
  old.close();

  const database = openDatabase(path);
  expect(applied(database)).toEqual(migrations.map(({ name }) => name));
  // The same device may now belong to a second account.
  database.exec("INSERT INTO devices VALUES ('laptop', 'ben', 'Laptop', 'linux', 3, 3, NULL)");
  expect(database.all("SELECT user_id, name, last_seen_at FROM devices")).toEqual([
    { user_id: "ada", name: "Laptop", last_seen_at: 2 },
    { user_id: "ben", name: "Laptop", last_seen_at: 3 },
  ]);
  // Neither column was set by the inserts above, so the values come from the migrations: the
  // 'local' workspace ends up trusted and the 'codespace' one doesn't.
  expect(database.all("SELECT id, trusted, scratch FROM workspaces ORDER BY id")).toEqual([
    { id: "away", trusted: 0, scratch: 0 },
    { id: "here", trusted: 1, scratch: 0 },
  ]);
  // A prefix search without accents that has to find "Crème brûlée". The row was written before
  // the remaining migrations ran, so a match also shows that old messages are in the index.
  const found = () =>
    database.all("SELECT rowid FROM messages_fts WHERE messages_fts MATCH '\"creme\"*'").length;
  expect(found()).toBe(1);
  // An account takes its conversations with it, and those leave the index.
  database.exec("DELETE FROM users WHERE id = 'ada'");
  expect(database.all("SELECT id FROM messages")).toEqual([]);
  expect(found()).toBe(0);
  database.close();
});

test("opening applies only what is missing and leaves the names of a newer build", () => {
  const path = join(folder, "velmora.db");
  const first = openDatabase(path);
  // Takes back one migration by hand, both its column and its record, and adds a name that the
  // list doesn't have. Setting every `applied_at` to 1 comes last, so whatever the next opening
  // applies stands out with its current time.
  first.exec(`
    ALTER TABLE invites DROP COLUMN code_hint;
    DELETE FROM _migrations WHERE name = '20261018120000_invite_codes';
    INSERT INTO _migrations VALUES ('20990101000000_later', 1);
    UPDATE _migrations SET applied_at = 1;
  `);
  first.close();

  const again = openDatabase(path);
  expect(again.all("SELECT name FROM _migrations WHERE applied_at > 1")).toEqual([
    { name: "20261018120000_invite_codes" },
  ]);
  expect(applied(again)).toContain("20990101000000_later");
  // The table is empty, so the rows don't matter: the query would throw if the column hadn't been
  // added again.
  expect(again.all("SELECT code_hint FROM invites")).toEqual([]);
  again.close();
});

test("a migration that fails leaves no trace, and those before it stay", () => {
  const database = new Database(":memory:");
  const good = { name: "1_good", statements: ["CREATE TABLE good (id)"] };
  // The first two statements succeed and the third fails, so the rollback has to undo a new table
  // as well as a row in a table that an earlier migration made.
  const bad = {
    name: "2_bad",
    statements: ["CREATE TABLE half (id)", "INSERT INTO good VALUES (1)", "DROP TABLE missing"],
  };
  const never = { name: "3_never", statements: ["CREATE TABLE never (id)"] };
  expect(() => migrate(database, [good, bad, never])).toThrow(
    /^Migration 2_bad failed: no such table: missing$/,
  );
  // The error ends the loop in `migrate`, so "3_never" isn't tried, and the name of "2_bad" isn't
  // recorded because that insert belongs to the same transaction.
  expect(applied(database)).toEqual(["1_good"]);
  expect(database.all("SELECT name FROM sqlite_schema WHERE name IN ('half', 'never')")).toEqual(
    [],
  );
  expect(database.all("SELECT * FROM good")).toEqual([]);
});

test("a damaged file is named, with the newest copy of it", () => {
  const path = join(folder, "velmora.db");
  // The text is 20 characters long and repeated 200 times, which makes a 4,000-byte file without
  // SQLite's header.
  writeFileSync(path, "no database at all, ".repeat(200));
  expect(() => openDatabase(path)).toThrow(/velmora\.db is damaged .* Put a backup in its place/);
  // An empty file is enough here: the message names the copy by its path, whatever it holds.
  writeFileSync(`${path}.bak`, "");
  expect(() => openDatabase(path)).toThrow(`newest copy there is, ${path}.bak`);
});
