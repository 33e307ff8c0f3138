import { lex } from "./shell-lexer.ts";
import { stretchEnd, wordEnd } from "./shell-stretches.ts";

export interface Redirection {
  /** As it is written, such as `2>&1` or `>> log`. */
  readonly text: string;
  readonly target: string;
  /** It writes to a file, and not to another descriptor. */
  readonly writes: boolean;
  /** The shell works the file name out when the command runs. */
  readonly isUnknown: boolean;
}

/**
 * A shell takes redirections out of a command wherever they stand: `rm>log -rf x` runs `rm -rf x`.
 * Returns the command without them.
 */
export function takeRedirections(text: string): {
  readonly command: string;
  readonly redirections: readonly Redirection[];
} {
  const redirections: Redirection[] = [];
  const pieces: string[] = [];
  let pieceStart = 0;
  let wordStart = 0;
  let at = 0;
  while (at < text.length) {
    const char = text[at] ?? "";
    const isRedirection = (char === "<" || char === ">") && text[at + 1] !== "(";
    if (isRedirection) {
      const start = at - descriptorLength(text.slice(wordStart, at));
      const { redirection, end } = readRedirection(text, start, at);
      redirections.push(redirection);
      pieces.push(text.slice(pieceStart, start));
      pieceStart = end;
      wordStart = end;
      at = end;
    } else {
      at = stretchEnd(text, at);
      if (" \t\n".includes(char)) wordStart = at;
    }
  }
  if (redirections.length === 0) return { command: text, redirections };
  pieces.push(text.slice(pieceStart));
  return { command: pieces.join(" "), redirections };
}

/** `2>`, `{name}>` and `&>` say what is redirected. */
function descriptorLength(word: string): number {
  if (/^(?:\d{1,9}|\{\w{1,99}\})$/.test(word)) return word.length;
  return word.endsWith("&") ? 1 : 0;
}

function readRedirection(
  text: string,
  start: number,
  at: number,
): { redirection: Redirection; end: number } {
  // With `!`, zsh overwrites files; to others it is the file name, and what follows an argument.
  const operators = /(?:<<<|<<-?|<>|<&|<|>>|>&|>)[|!]?/y;
  operators.lastIndex = at;
  const [operator = ""] = operators.exec(text) ?? [];
  let targetStart = at + operator.length;
  while (" \t".includes(text[targetStart] ?? "-")) targetStart++;
  // `< <(command)`
  const isProcess = /^[<>]\(/.test(text.slice(targetStart, targetStart + 2));
  const end = isProcess ? stretchEnd(text, targetStart) : wordEnd(text, targetStart);

  const written = text.slice(targetStart, end);
  const { words, expands, broken } = lex(written);
  const [target = ""] = words;
  const isDescriptor = /&$/.test(operator) && /^\d*-?$/.test(target);
  const redirection = {
    text: text.slice(start, end),
    target,
    writes: operator.includes(">") && !isDescriptor,
    isUnknown: words.length !== 1 || broken || expands[0] === true || /[*?[`]|\$\(/.test(target),
  };
  return { redirection, end: Math.max(end, at + 1) };
}
