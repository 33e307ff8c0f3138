/*
 * Judges a table of command lines from `command-lines.txt` in each permission mode. The file holds
 * the rules and, under headings, the commands; `readLines` turns it into one test per heading, and
 * `judge` runs `decide` with those rules in a fixed context.
 */
import { readFileSync } from "node:fs";
import { PermissionMode } from "@velmora/protocol/settings";
import { expect, test } from "vitest";
import { decide } from "./decide.ts";
import type { PermissionContext, PermissionRules } from "./permission-decision.ts";

const MODES = ["default", "acceptEdits", "auto", "plan", "planAuto", "bypassPermissions"] as const;

interface Section {
  readonly title: string;
  readonly verdicts: readonly string[];
  readonly lines: { readonly command: string; readonly reason: string }[];
}

function readLines() {
  const rules = { allow: [] as string[], ask: [] as string[], deny: [] as string[] };
  const sections: Section[] = [];
  const text = readFileSync(new URL("command-lines.txt", import.meta.url), "utf8");
  // The first four lines are not part of the table.
  for (const line of text.split("\n").slice(4)) {
    const [, list, rule] = /^(allow|ask|deny) (Bash.*)$/.exec(line) ?? [];
    // A heading lists its verdicts in the order of `MODES`, then its title after a colon.
    const [, verdicts, title] = /^= ([\w ]+): (.*)$/.exec(line) ?? [];
    if (rule) rules[list as keyof PermissionRules].push(rule);
    else if (verdicts && title) sections.push({ title, verdicts: verdicts.split(" "), lines: [] });
    else if (line !== "") {
      const [command = "", reason = ""] = line.split(" ## ");
      // Line breaks and no-break spaces can't be seen in a table of lines, so signs stand for
      // them.
      const typed = command.replaceAll("⏎", "\n").replaceAll("⍽", "\u00a0");
      sections.at(-1)?.lines.push({ command: typed, reason });
    }
  }
  return { rules, sections };
}

const { rules, sections } = readLines();

const context: PermissionContext = {
  mode: "default",
  rules,
  cwd: "/w",
  home: "/home/u",
  projectRoot: "/w",
  roots: ["/w", "/extra"],
  flavor: "posix",
  isReadOnly: () => false,
};

const judge = (command: string, change: Partial<PermissionContext>) =>
  decide({ name: "Bash", input: { command } }, { ...context, ...change });

test("the table speaks of every mode", () => {
  // A mode absent from `MODES` would otherwise go unjudged without notice.
  expect([...MODES].sort()).toEqual([...PermissionMode.options].sort());
  expect(sections.flatMap(({ lines }) => lines).length).toBeGreaterThan(150);
});

test.each(sections)("$title", ({ verdicts, lines }) => {
  // The table gives just a part of the reason, and for the default mode only. Where it fits, it is
  // put in place of the full one so that the comparison holds; otherwise the full one shows up in
  // the failure.
  const judged = lines.map(({ command, reason }) => ({
    command,
    verdicts: MODES.map((mode) => judge(command, { mode }).behavior),
    reason: judge(command, {}).reason.includes(reason) ? reason : judge(command, {}).reason,
  }));
  expect(judged).toEqual(lines.map(({ command, reason }) => ({ command, verdicts, reason })));
});
