import { allowsAnyScript } from "./broad-rule.ts";
import { unwrap } from "./shell/command-wrappers.ts";
import { gitSubcommand } from "./shell/git-subcommand.ts";
import { plainName, SHELLS } from "./shell/inner-scripts.ts";

/** Programs whose second word says what they do. */
const WITH_SUBCOMMANDS: ReadonlySet<string> = new Set(
  "git npm pnpm yarn bun cargo go docker kubectl gh make uv pip brew".split(" "),
);

/**
 * How many words of a command say which program runs and what it does: all of `env CI=1 npm test`.
 * Null when nothing less than the whole command says so.
 */
export function namingWords(words: readonly string[]): number | null {
  const [first = "", ...args] = words;
  const name = plainName(first);
  const wrapped = unwrap(
    name,
    args.map((text) => ({ text, expands: false })),
  );
  if (wrapped && "script" in wrapped) return null;
  if (wrapped && wrapped.inner !== "separate") {
    return after(words.length - wrapped.words.length, words);
  }
  if (name === "git") {
    const { subcommand, rest } = gitSubcommand(args);
    return subcommand === undefined ? null : words.length - rest.length;
  }
  // What the script runs is asked about by itself.
  const script = SHELLS.has(name) ? args.findIndex((word) => /^-[A-Za-z]*c$/.test(word)) : -1;
  if (script !== -1) return script + 2;

  const [second = ""] = args;
  const hasSubcommand = WITH_SUBCOMMANDS.has(name) && second !== "";
  if (hasSubcommand && second.startsWith("-")) return lastName(words) ?? 1;
  const count = hasSubcommand ? 2 : 1;
  const named = [name, ...words.slice(1, count), "*"].join(" ");
  if (!allowsAnyScript(named)) return count;
  if (words[count] === "-m" && words.length > count + 1) return count + 2;
  const isOption = words[count]?.startsWith("-") ?? true;
  return isOption ? lastName(words, count) : count + 1;
}

function after(skipped: number, words: readonly string[]): number | null {
  const count = namingWords(words.slice(skipped));
  return count === null ? null : skipped + count;
}

/** Behind options, nobody can tell their values from a name, so all of them count. */
function lastName(words: readonly string[], from = 1): number | null {
  const index = words.findLastIndex((word) => !word.startsWith("-"));
  return index < from ? null : index + 1;
}
