/*
 * Checks both sides of the preferences: what callers get back, with defaults filled in, and the
 * sparse JSON that is really in the table. `stored` reads that JSON past the repository, since
 * `get` would hide a default that was saved by mistake.
 */
import { defaultUserPrefs } from "@velmora/protocol/prefs";
import { beforeEach, expect, test } from "vitest";
import type { Database } from "../store/database.ts";
import { openDatabase } from "../store/open-database.ts";
import { PrefsRepo, PrefsValidationError } from "./prefs-repo.ts";

let database: Database;
let prefs: PrefsRepo;

beforeEach(() => {
  database = openDatabase(":memory:");
  prefs = new PrefsRepo(database, () => 5);
  database.exec(`
    INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
      VALUES ('ada', 'ada', 'user', '', 1, 1)`);
});

/**
 * Needs no user id, because Ada is the only user; undefined while she has no row.
 */
const stored = () => {
  const row = database.get<{ prefs: string }>("SELECT prefs FROM user_prefs");
  return row && JSON.parse(row.prefs);
};

test("only what the person chose is stored", () => {
  const dark = prefs.set("ada", ["appearance", "theme"], "dark");
  const { appearance } = defaultUserPrefs();
  expect(dark).toEqual({ ...defaultUserPrefs(), appearance: { ...appearance, theme: "dark" } });
  expect(prefs.get("ada")).toEqual(dark);
  expect(stored()).toEqual({ appearance: { theme: "dark" } });

  // A second choice shows that the reset leaves the others alone.
  prefs.set("ada", ["callMe"], "Ada");
  expect(prefs.reset("ada", ["appearance", "theme"]).appearance.theme).toBe("system");
  // The emptied `appearance` object is gone too, not just its `theme`.
  expect(stored()).toEqual({ callMe: "Ada" });
});

// The first three pass the schema but don't read back as they were set: `colour` is dropped, so `{
// theme: "dark" }` differs from the value given. The last two fail in the schema itself, whose
// message follows the path.
test.each([
  [["colour"], "red", "colour: not a preference"],
  [["appearance"], { theme: "dark", colour: "red" }, "appearance: not a preference"],
  [["connectors", "first"], {}, "connectors.first: not a preference"],
  [["appearance", "theme"], "pink", "appearance.theme: "],
  [["code", "font"], `a"b`, "code.font: Use the font’s name, without quotes"],
])("setting %j to %j is refused", (path, value, message) => {
  // Gives the third case an array to put a named key into, and all cases a stored document that
  // must survive the refusal.
  prefs.set("ada", ["connectors"], []);
  expect(() => prefs.set("ada", path, value)).toThrow(PrefsValidationError);
  expect(() => prefs.set("ada", path, value)).toThrow(message);
  expect(stored()).toEqual({ connectors: [] });
});

test("keys from an earlier version go with the next change, and nothing else does", () => {
  const old = {
    sound: true,
    appearance: { theme: "dark", glow: 1 },
    permissions: { allow: ["a"] },
  };
  // Written directly, because `set` would refuse `sound` and `glow`.
  database.run(
    "INSERT INTO user_prefs (user_id, prefs, updated_at) VALUES ('ada', ?, 1)",
    JSON.stringify(old),
  );
  // Setting an unrelated path filters the whole document, at every depth of nested objects.
  prefs.set("ada", ["callMe"], "Ada");
  expect(stored()).toEqual({
    appearance: { theme: "dark" },
    permissions: { allow: ["a"] },
    callMe: "Ada",
  });
});
