/*
 * Guards the assembled contract and the access rules that refer to its procedures by name. The
 * names are plain strings, so a renamed procedure or a stale rule shows up here by comparing the
 * two.
 */
import { expect, test } from "vitest";
import { z } from "zod";
import {
  ADMIN_PROCEDURES,
  extensionMayCall,
  PANEL_ALLOWED_IN_DENIED,
  PANEL_DENIED,
  PANEL_DENIED_PREFIXES,
  PUBLIC_PROCEDURES,
  panelMayCall,
} from "./access.ts";
import { contract } from "./contract.ts";
import { Repo } from "./contract-frame.ts";

const procedures = Object.entries(contract.procedures);
const names = procedures.map(([name]) => name);
/**
 * A family keeps its dot, as in "auth.", because the denied prefixes are compared with it as whole
 * strings.
 */
const families = new Set(names.map((name) => name.slice(0, name.indexOf(".") + 1)));

// The counts are fixed on purpose of comparison: a name used in two groups would silently
// overwrite the first when they are spread together, and the total would come out too low. Adding
// or removing a procedure or event means changing them.
test("the groups make up the whole contract", () => {
  expect(names).toHaveLength(300);
  expect(families.size).toBe(59);
  expect(Object.keys(contract.events)).toHaveLength(30);
  const odd = [...names, ...Object.keys(contract.events)].filter(
    (name) => !/^[a-z][A-Za-z]*\.[a-z][A-Za-z]*$/.test(name),
  );
  expect(odd).toEqual([]);
  // An input has to be an object schema even when the procedure takes nothing, which is what
  // `Empty` is for.
  const notObjects = procedures.filter(([, { input }]) => !(input instanceof z.ZodObject));
  expect(notObjects.map(([name]) => name)).toEqual([]);
});

test("the access sets name procedures that exist", () => {
  const known = new Set(names);
  const sets = [PUBLIC_PROCEDURES, ADMIN_PROCEDURES, PANEL_ALLOWED_IN_DENIED, PANEL_DENIED];
  expect(sets.flatMap((set) => [...set]).filter((name) => !known.has(name))).toEqual([]);
  expect(PANEL_DENIED_PREFIXES.filter((prefix) => !families.has(prefix))).toEqual([]);
  // A procedure can't be both public and for admins.
  expect([...PUBLIC_PROCEDURES].filter((name) => ADMIN_PROCEDURES.has(name))).toEqual([]);
  // A new procedure that extensions may not call changes this number.
  expect(names.filter((name) => !extensionMayCall(name))).toHaveLength(153);
});

// The last row shows that both checks work by denial: a name that no rule covers is allowed.
test.each([
  ["account.get", true, true],
  ["account.update", false, false],
  ["auth.login", false, false],
  ["auth.logout", false, true],
  ["settings.get", true, true],
  ["settings.set", false, false],
  ["git.branches", false, false],
  ["nothing.known", true, true],
])("%s: side panel %s, extension %s", (name, panel, extension) => {
  expect([panelMayCall(name), extensionMayCall(name)]).toEqual([panel, extension]);
});

// `$` without the m flag matches at the very end alone, so the trailing newline is refused.
test.each([
  ["my-org/some_repo.js", true],
  ["owner", false],
  ["owner/", false],
  ["owner/repo/more", false],
  ["owner/repo\n", false],
])("%j names a repository: %s", (text, fits) => {
  expect(Repo.safeParse(text).success).toBe(fits);
});
