/** Commands that take nothing, or a number. */
const PLAIN = /[=dDgGhHlLnNpPqQxzF{}][ \t]*\d*/y;
const TO_LINE_END = /[aicrR][^\n]*|#[^\n]*/y;
const LABELLED = /[btT:][^;\n}]*/y;
const BETWEEN = /[\s;]+/y;
const ADDRESS = /(?:\d+(?:~\d+)?|\$|[+~]\d+|[ \t,!])+/y;

/**
 * Whether a script for `sed` only edits text that passes through. Others write files by `w`, and run
 * commands by `e`, which no rule for looking at some lines was meant for.
 */
export function onlyEditsText(script: string): boolean {
  let at = 0;
  const take = (pattern: RegExp): boolean => {
    pattern.lastIndex = at;
    const found = pattern.exec(script)?.[0].length ?? 0;
    at += found;
    return found > 0;
  };
  /** Moves behind the parts of `/…/` or `s/…/…/`, whose first delimiter is at the index. */
  const skipParts = (count: number): boolean => {
    const delimiter = script[at];
    at++;
    for (let parts = 0; parts < count; at++) {
      if (at >= script.length) return false;
      if (script[at] === "\\") at++;
      else if (script[at] === "[" && parts === 0 && delimiter !== "[") at = classEnd(script, at);
      else if (script[at] === delimiter) parts++;
    }
    return true;
  };

  while (at < script.length) {
    if (take(BETWEEN) || take(ADDRESS)) continue;
    const command = script[at];
    if (command === "/" || command === "\\") {
      if (command === "\\") at++;
      if (!skipParts(1)) return false;
      take(/[IM]+/y);
    } else if (command === "s" || command === "y") {
      at++;
      if (!skipParts(2)) return false;
      if (command === "s") take(/[gpiIM\d]+/y);
      // Anything else there may be one of the flags that run or write.
      if (!/^[ \t]*(?:$|[\n;}#])/.test(script.slice(at))) return false;
    } else if (!take(PLAIN) && !take(LABELLED) && !take(TO_LINE_END)) return false;
  }
  return true;
}

/** In a character class, a delimiter stands for itself in some versions: only plain ones are skipped. */
function classEnd(script: string, at: number): number {
  const found = /\[\^?\]?[^\][\\/|,#@!]*\]/y;
  found.lastIndex = at;
  return at + (found.exec(script)?.[0].length ?? 1) - 1;
}

/** The scripts among the arguments of `sed`; undefined when one lies in a file. */
export function sedScripts(args: readonly string[]): readonly string[] | undefined {
  const scripts: string[] = [];
  let first: string | undefined;
  for (let at = 0; at < args.length; at++) {
    const word = args[at] ?? "";
    const [, letters, attached = ""] = /^-([nEruzsi]*)([ef].*)?$/s.exec(word) ?? [];
    const long = /^--(?:expression|exp?r?e?s?s?i?o?)(?:=(.*))?$/s.exec(word);
    if (/^--fi/.test(word) || attached.startsWith("f")) return undefined;
    if (long) scripts.push(long[1] ?? args[++at] ?? "");
    else if (attached.startsWith("e")) scripts.push(attached.slice(1) || (args[++at] ?? ""));
    else if (letters === undefined && !word.startsWith("-")) first ??= word;
  }
  return scripts.length > 0 ? scripts : first === undefined ? [] : [first];
}
