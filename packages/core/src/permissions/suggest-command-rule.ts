import type { PermissionContext } from "./permission-decision.ts";
import { type PathContext, parseRule, ruleMatches } from "./permission-rule.ts";
import { ASSIGNMENT, words } from "./shell/shell-lexer.ts";
import { wordEnd } from "./shell/shell-stretches.ts";
import { trimBlanks } from "./shell/simple-commands.ts";
import { splitCommand } from "./shell/split-command.ts";

/** Without rules, all of a line's commands count as new. */
export type RuleContext = PathContext & Partial<Pick<PermissionContext, "rules">>;

/** The rule that a permission card offers for a command line; empty when no rule can stand for it. */
export function suggestCommandRule(line: string, context: RuleContext): string {
  const command = uncoveredCommand(line, context);
  const start = assignmentsEnd(command);
  const [first = "", second] = command.slice(start).split(/\s+/, 2);
  // It only sets variables or empties a file; anything could run behind that, too.
  const isWhole = first === "" || /^\d*[<>]/.test(first);
  const isSubcommand = WITH_SUBCOMMANDS.has(first) && second && !second.startsWith("-");
  const name = isSubcommand ? `${first} ${second}` : first;
  const named = isWhole ? command : command.slice(0, start) + name;
  // In a rule, a star stands for any command, and so does nothing at all.
  if (named === "" || named.includes("*")) return "";
  return isWhole ? `Bash(${named})` : `Bash(${named} *)`;
}

/** Programs whose second word says what they do. */
const WITH_SUBCOMMANDS: ReadonlySet<string> = new Set(
  "git npm pnpm yarn bun cargo go docker kubectl gh make uv pip brew".split(" "),
);

/**
 * The first command of a line that no rule covers yet: with a rule for `cd` alone, `cd web && make`
 * would be asked about again however often the person allows it for good. Of `timeout 9 make` and
 * `then make` it is `make`, since a rule `timeout *` or `then *` would let anything run.
 */
function uncoveredCommand(line: string, context: RuleContext): string {
  const { allow, parts } = splitCommand(line);
  const rules = (context.rules?.allow ?? []).map(parseRule).filter((rule) => rule !== undefined);
  const isCovered = (command: string) =>
    rules.some((rule) => ruleMatches(rule, { name: "Bash", input: { command } }, context));
  const texts = allow.find((group) => !group.some(isCovered)) ?? allow[0] ?? [parts[0] ?? line];

  // The innermost command stands last, but the person knows it as it was written.
  const beginning = (text = "") => words(text).slice(0, 2).join(" ");
  const inner = beginning(texts.at(-1));
  return trimBlanks(texts.find((text) => beginning(text) === inner) ?? line);
}

/** Where the name of the command begins. A rule `CI=1 *` would let anything run, too. */
function assignmentsEnd(command: string): number {
  let at = 0;
  while (ASSIGNMENT.test(command.slice(at))) {
    at = wordEnd(command, at);
    // An array, whose words no prefix can tell from a command's.
    if (command[at] === "(") return command.length;
    while (" \t\n".includes(command[at] ?? "-")) at++;
  }
  return at;
}
