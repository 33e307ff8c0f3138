/*
 * Measures how long `decide` takes for 200 shell commands against 500 rules. Rules, commands and
 * context are built once at load, so the clock covers the decisions alone. The fastest of five
 * rounds counts, and its ratio is to a fixed time budget instead of a bare operation.
 */
import { decide } from "@velmora/core/permissions/decide";
import type { PermissionContext } from "@velmora/core/permissions/permission-decision";
import type { Figure } from "./figure.ts";

const ROUNDS = 5;

/** What nobody notices before a command starts, for all of them together. */
const BUDGET_MS = 100;

const programs = ["npm run", "git", "ls -la", "cat", "grep -rn x", "sed -i s/a/b/", "node", "make"];

/** Lists as large as a careful administrator's, of which none settles a command early. */
const rules = Array.from({ length: 500 }, (_, index) => {
  // The three kinds take turns: a command prefix, a pattern that begins with a wildcard, and a
  // rule for another tool.
  const kinds = [`Bash(tool-${index} *)`, `Bash(* --flag-${index} *)`, `Read(~/place-${index}/**)`];
  return kinds[index % kinds.length] ?? "";
});

const commands = Array.from({ length: 200 }, (_, index) => {
  const program = programs[index % programs.length];
  const line = `${program} "file ${index}.ts" && cd packages/a${index} && timeout 60 npm test 2>&1`;
  // Even places get a chain of three commands with quotes and a redirection, odd ones a single
  // short command.
  return index % 2 === 0 ? line : `${program} src/${index}`;
});

/**
 * The 500 rules are split into 300 that allow, 100 that ask and 100 that deny.
 */
const context: PermissionContext = {
  mode: "default",
  rules: { allow: rules.slice(0, 300), ask: rules.slice(300, 400), deny: rules.slice(400) },
  cwd: "/w",
  home: "/home/ada",
  projectRoot: "/w",
  roots: ["/w"],
  flavor: "posix",
  isReadOnly: () => false,
};

export const figures: readonly Figure[] = [
  {
    name: "permissions commands",
    unit: "ms for 200 commands and 500 rules",
    aim: 1,
    better: "lower",
    async measure() {
      let fastest = Number.POSITIVE_INFINITY;
      for (let round = 0; round < ROUNDS; round++) {
        const start = performance.now();
        for (const command of commands) decide({ name: "Bash", input: { command } }, context);
        fastest = Math.min(fastest, performance.now() - start);
      }
      // 40 ms for all 200 commands give 0.4; above 1 the budget is spent.
      return { value: fastest, ratio: fastest / BUDGET_MS };
    },
  },
];
