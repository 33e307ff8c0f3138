import { type Redirection, takeRedirections } from "./redirections.ts";
import type { ShellWord } from "./shell-folders.ts";
import { lex } from "./shell-lexer.ts";

export const SHELLS: ReadonlySet<string> = new Set("sh bash zsh dash ksh fish".split(" "));
const FIND_EXEC: ReadonlySet<string> = new Set("-exec -execdir -ok -okdir".split(" "));

/** The name behind a path. Some systems find `RM` and `rm.exe` too, and zsh `=rm`. */
export function plainName(word: string): string {
  const name = word.slice(Math.max(word.lastIndexOf("/"), word.lastIndexOf("\\")) + 1);
  return name
    .toLowerCase()
    .replace(/\.exe$/, "")
    .replace(/^=/, "");
}

/** What an `echo` prints, for the shell that reads it. */
export function echoedText(text: string): string | undefined {
  const [name = "", ...args] = lex(takeRedirections(text).command).words;
  if (name !== "echo" && name !== "printf") return undefined;
  return args.filter((word) => !/^-[neE]+$/.test(word)).join(" ");
}

/** The script that a shell is given with `-c`, which other options may follow. */
export function scriptArgument(args: readonly string[]): string | undefined {
  const option = args.findIndex((word) => /^-[A-Za-z]*c[A-Za-z]*$/.test(word));
  if (option === -1) return undefined;
  let at = option + 1;
  while (/^[-+]./.test(args[at] ?? "")) {
    const takesValue = /^[-+][A-Za-z]*[oO]$/.test(args[at] ?? "");
    at += takesValue ? 2 : 1;
  }
  // In `-ceo pipefail`, the name of the shell's option comes first.
  if (/o/.test(args[option] ?? "")) at++;
  return args[at];
}

/** Whether a shell with these arguments takes its script from its input. */
export function readsScriptFromInput(
  args: readonly string[],
  redirections: readonly Redirection[],
): boolean {
  if (redirections.some(isHereString)) return true;
  if (args.some((word) => /^-[A-Za-z]*c[A-Za-z]*$/.test(word))) return false;
  const isInput = /^(?:[-+].*|\/dev\/stdin|\/dev\/fd\/0|\/proc\/self\/fd\/0)$/s;
  return args.every((word) => isInput.test(word)) || args.includes("-s");
}

export const isHereString = ({ text }: Redirection) => /^\d*<<</.test(text);

/** `watch` hands its words to a shell. */
export function watchedScript(args: readonly string[]): string {
  let at = 0;
  while (args[at]?.startsWith("-")) {
    at += /^(?:-n|--interval|-q|--equexit)$/.test(args[at] ?? "") ? 2 : 1;
  }
  return args.slice(at).join(" ");
}

/** The commands that `find` runs: each up to a `;`, or to a `+` behind `{}`. */
export function findActions(args: readonly ShellWord[]): ShellWord[][] {
  const actions: ShellWord[][] = [];
  let action: ShellWord[] | undefined;
  for (const [index, word] of args.entries()) {
    const ends = word.text === ";" || (word.text === "+" && args[index - 1]?.text === "{}");
    if (action && ends) {
      action = undefined;
    } else if (action) {
      action.push(word);
    } else if (FIND_EXEC.has(word.text)) {
      action = [];
      actions.push(action);
    }
  }
  return actions;
}
