/*
 * Pins down how permission rules for single tools and for whole connectors combine, how a choice
 * rewrites the lists, and what removing a connector takes out. The cases build lists from a few
 * entries and run them through the pure functions, so no server or settings are needed.
 */
import { expect, test } from "vitest";
import {
  type PermissionLists,
  type ToolPolicy,
  toolPolicy,
  withoutServer,
  withPolicy,
} from "./tool-permission-rules.ts";

const lists = (given: Partial<PermissionLists>) => ({ allow: [], ask: [], deny: [], ...given });
const say = "mcp__github__say";

// From the fourth row on, a rule that asks or denies beats one that allows, whichever of the two
// covers the whole connector. The last row allows `git` alone, which must not reach `github`.
test.each<[Partial<PermissionLists>, ToolPolicy]>([
  [{}, "ask"],
  [{ allow: [say], deny: [say] }, "deny"],
  [{ allow: ["mcp__github__*"] }, "allow"],
  [{ allow: ["mcp__github__*"], ask: [say] }, "ask"],
  [{ allow: [say], ask: ["mcp__github"] }, "ask"],
  [{ allow: [say], deny: ["mcp__github__*"] }, "deny"],
  [{ allow: ["mcp__git__*"], deny: ["mcp__github__other"] }, "ask"],
])("with the rules %j a tool's policy is %s", (given, policy) => {
  expect(toolPolicy(lists(given), "github", say)).toBe(policy);
});

test("a choice leaves one rule at most, and asking needs one only against a rule for all", () => {
  const before = lists({ allow: ["Read"], deny: [say, "Bash"] });
  expect(withPolicy(before, "github", say, "allow")).toEqual(
    lists({ allow: ["Read", say], deny: ["Bash"] }),
  );
  expect(withPolicy(before, "github", say, "ask")).toEqual(
    lists({ allow: ["Read"], deny: ["Bash"] }),
  );
  // Dropping the tool's own rule isn't enough here: `mcp__github__*` would still allow it, so an
  // entry in `ask` has to be added.
  const all = lists({ allow: ["mcp__github__*"] });
  expect(toolPolicy(withPolicy(all, "github", say, "ask"), "github", say)).toBe("ask");
});

test("a connector that goes takes its rules along, and none of github__x", () => {
  const deny = ["mcp__github", "mcp__github__*", say, "mcp__github__x", "mcp__github__x__drop"];
  const rest = ["mcp__githubber__say", "Bash(rm *)"];
  const before = lists({ deny: [...deny, ...rest] });
  // `githubber` is passed too, but its prefix doesn't begin with `mcp__github__`, so it plays no
  // part in what is kept.
  expect(withoutServer(before, "github", ["github__x", "githubber"]).deny).toEqual([
    "mcp__github__x",
    "mcp__github__x__drop",
    ...rest,
  ]);
  // Without `github__x` among the others, its two entries count as rules of `github` and go.
  expect(withoutServer(before, "github", []).deny).toEqual(rest);
});
