import { namingWords } from "./naming-words.ts";
import type { PermissionContext } from "./permission-decision.ts";
import { type PathContext, parseRule, ruleMatches } from "./permission-rule.ts";
import { ASSIGNMENT, words } from "./shell/shell-lexer.ts";
import { wordEnd } from "./shell/shell-stretches.ts";
import { trimBlanks } from "./shell/simple-commands.ts";
import { type SplitCommand, splitCommand } from "./shell/split-command.ts";

/** Without rules, all of a line's commands count as new. */
export type RuleContext = PathContext & Partial<Pick<PermissionContext, "rules">>;

/** Longer ones say no more to people. */
const MAX_RULE = 400;

/** The rule that a permission card offers for a command line; empty when no rule can stand for it. */
export function suggestCommandRule(line: string, context: RuleContext): string {
  const split = splitCommand(line);
  // No rule approves what nobody can read in advance.
  if (split.opaque) return "";
  const { command, texts } = uncoveredCommand(line, split, context);
  const start = assignmentsEnd(command);
  const written = writtenWords(command.slice(start));
  const count = namingWords(written.map((word) => words(word).join(" ")));
  // It only sets variables or empties a file; anything could run behind that, too.
  const isWhole = written.length === 0;
  const named = isWhole
    ? command
    : command.slice(0, start) + written.slice(0, count ?? undefined).join(" ");
  // In a rule, a star stands for any command, and so does nothing at all.
  if (named === "" || named.includes("*") || named.length > MAX_RULE) return "";
  const offered = isWhole || count === null ? `Bash(${named})` : `Bash(${named} *)`;
  const rule = parseRule(offered);
  const covers = (text: string) =>
    rule && ruleMatches(rule, { name: "Bash", input: { command: text } }, context);
  return texts.some(covers) ? offered : "";
}

/** The words as they stand there, up to the first redirection. */
function writtenWords(command: string): string[] {
  const found: string[] = [];
  let at = 0;
  while (at < command.length) {
    const end = wordEnd(command, at);
    const word = command.slice(at, end);
    const isDescriptor = /^\d+$/.test(word) && /[<>]/.test(command[end] ?? "");
    if (end === at || isDescriptor) break;
    found.push(word);
    at = end;
    while (" \t\n".includes(command[at] ?? "-")) at++;
  }
  return found;
}

/**
 * The first command of a line that no rule covers yet: with a rule for `cd` alone, `cd web && make`
 * would be asked about again however often the person allows it for good. Of `timeout 9 make` and
 * `then make` it is `make`, since a rule `timeout *` or `then *` would let anything run.
 */
function uncoveredCommand(line: string, { allow, parts }: SplitCommand, context: RuleContext) {
  const rules = (context.rules?.allow ?? []).map(parseRule).filter((rule) => rule !== undefined);
  const isCovered = (command: string) =>
    rules.some((rule) => ruleMatches(rule, { name: "Bash", input: { command } }, context));
  const texts = allow.find((group) => !group.some(isCovered)) ?? allow[0] ?? [parts[0] ?? line];

  // The innermost command stands last, but the person knows it as it was written.
  const beginning = (text = "") => words(text).slice(0, 2).join(" ");
  const inner = beginning(texts.at(-1));
  const command = trimBlanks(texts.find((text) => beginning(text) === inner) ?? line);
  return { command, texts };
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
