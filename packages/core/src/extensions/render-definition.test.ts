/*
 * Checks how the text of a skill or command takes in its arguments and variables. The table runs
 * each body through both renderers, since a skill counts its arguments from `$0` and a command
 * from `$1`; the second test covers the variables.
 */
import { expect, test } from "vitest";
import { renderCommand, renderSkill } from "./render-definition.ts";

const variable = (name: string) => `\${CLAUDE_${name}}`;

// In the first row a command looks for the argument before the first one, finds none and leaves a
// gap. Arguments are added at the end when no placeholder took them.
test.each<[body: string, args: string, skill: string, command: string]>([
  ["Fix $0 then $1", "a  b", "Fix a then b", "Fix  then a"],
  ["Fix $1 then $2", "a b", "Fix b then ", "Fix a then b"],
  ["Fix $ARGUMENTS", " $1 $& b ", "Fix $1 $& b", "Fix $1 $& b"],
  ["Fix $ARGUMENTS[1]", "a 'b c' d", "Fix b c", "Fix b c"],
  ["Fix $1", `"a b" don't`, "Fix don't", "Fix a b"],
  [
    "Costs \\$1 or \\$ARGUMENTS[0]: $ARGUMENTS",
    "a",
    "Costs $1 or $ARGUMENTS[0]: a",
    "Costs $1 or $ARGUMENTS[0]: a",
  ],
  ["Fix it", "a b", "Fix it\n\nARGUMENTS: a b", "Fix it\n\nARGUMENTS: a b"],
  ["Fix it for $5", " ", "Fix it for ", "Fix it for "],
])("%j with the arguments %j", (body, args, skill, command) => {
  // The front matter and the outer line breaks must not show up in either result.
  const text = `---\ndescription: x\n---\n\n${body}\n`;
  const base = "Base directory for this skill: /s\n\n";
  expect(renderSkill({ dir: "/s" }, text, args, "", "")).toBe(base + skill);
  expect(renderCommand(text, args)).toBe(command);
});

test("what stands for a folder isn’t searched for placeholders", () => {
  const names = ["SKILL_DIR", "PLUGIN_ROOT", "PROJECT_DIR", "SESSION_ID", "OTHER"];
  const body = names.map(variable).join();
  // The `$0` inside the folder stays although there is an argument `a`, because filling in happens
  // in one pass. An unknown variable stays as it is.
  expect(renderSkill({ dir: "/$0", pluginRoot: "/p" }, body, "a", "/w", "id")).toBe(
    `Base directory for this skill: /$0\n\n/$0,/p,/w,id,${variable("OTHER")}\n\nARGUMENTS: a`,
  );
  expect(renderCommand(body, "", "/p")).toBe(body.replace(variable("PLUGIN_ROOT"), "/p"));
});
