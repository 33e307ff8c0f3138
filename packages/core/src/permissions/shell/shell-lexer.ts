import {
  BRACE_MARKERS,
  expandBraces,
  isBraceCharacter,
  MAX_BRACE_WORDS,
  unmarkBraces,
} from "./brace-expansion.ts";

/** The most words that all brace expansions of a command may make together. */
const MAX_EXPANDED_WORDS = 16 * MAX_BRACE_WORDS;

/** The words that a simple command receives, with quotes, escapes and braces resolved. */
export interface LexedCommand {
  readonly words: readonly string[];
  /** For each word, whether the text that made it holds a parameter expansion. */
  readonly expands: readonly boolean[];
  /** The text couldn't be read reliably; the words are a guess. */
  readonly broken: boolean;
}

/** A `$` that begins a parameter expansion. */
const EXPANSION = /\$[A-Za-z_{\d@*#?$!-]/;

/** The beginning of a word that assigns a variable, or adds to one. */
export const ASSIGNMENT = /^[A-Za-z_][A-Za-z_\d]*\+?=/;

/** The first word that is no assignment. */
export function commandWord(text: string): string | undefined {
  return words(text).find((word) => !ASSIGNMENT.test(word));
}

export function words(text: string): readonly string[] {
  return lex(text).words;
}

/** Writes words so that a shell reads the same ones again. */
export function shellJoin(words: readonly string[]): string {
  const quote = (word: string) =>
    /^[\w@%+=:,./{}*?~^-]+$/.test(word) ? word : `'${word.replaceAll("'", "'\\''")}'`;
  return words.map(quote).join(" ");
}

/** Reads a command as a shell does. Operators, comments and substitutions are plain text to it. */
export function lex(text: string): LexedCommand {
  const lexer = new Lexer(text);
  lexer.run();
  return lexer;
}

class Lexer implements LexedCommand {
  readonly words: string[] = [];
  readonly expands: boolean[] = [];
  broken = false;

  readonly #text: string;
  #at = 0;
  /** Undefined between words: an empty pair of quotes makes a word too. */
  #word: string | undefined;
  #wordExpands = false;
  #expandedWords = 0;

  constructor(text: string) {
    this.#text = text;
  }

  run(): void {
    while (this.#at < this.#text.length) this.#readNext();
    this.#endWord();
  }

  #readNext(): void {
    const char = this.#text[this.#at] ?? "";
    const next = this.#text[this.#at + 1];
    if (char === "\\" && next === "\n") {
      this.#at += 2;
      return;
    }
    this.#at++;
    // Only these separate words: a no-break space, for one, is part of a name.
    if (char === " " || char === "\t" || char === "\n") {
      this.#endWord();
      return;
    }
    this.#word ??= "";
    if (char === "'") this.#readSingleQuoted();
    else if (char === '"') this.#readDoubleQuoted();
    else if (char === "$" && (next === "'" || next === '"')) {
      this.#at++;
      if (next === "'") this.#readAnsiQuoted();
      else this.#readDoubleQuoted();
    } else if (char === "\\") {
      this.#word += next ?? "";
      this.#at++;
      if (next === undefined) this.broken = true;
    } else {
      this.#readPlain(char, next);
    }
  }

  #readPlain(char: string, next: string | undefined): void {
    this.#noteExpansion(char, next);
    if (char === "$" && next === "{") {
      this.#word += "${";
      this.#at++;
    } else {
      this.#word += isBraceCharacter(char) ? BRACE_MARKERS[char] : char;
    }
  }

  #readSingleQuoted(): void {
    const end = this.#text.indexOf("'", this.#at);
    if (end === -1) this.broken = true;
    const close = end === -1 ? this.#text.length : end;
    this.#word += this.#text.slice(this.#at, close);
    this.#at = close + 1;
  }

  #readAnsiQuoted(): void {
    while (this.#at < this.#text.length) {
      const char = this.#text[this.#at++] ?? "";
      if (char === "'") return;
      if (char === "\\" && this.#at < this.#text.length) {
        const meant = ansiEscape(this.#text, this.#at);
        // Shells end the text there, each in its own way.
        if (meant.text === "\0") this.broken = true;
        this.#word += meant.text;
        this.#at += meant.length;
      } else {
        this.#word += char;
      }
    }
    this.broken = true;
  }

  #readDoubleQuoted(): void {
    while (this.#at < this.#text.length) {
      const char = this.#text[this.#at++] ?? "";
      const next = this.#text[this.#at];
      if (char === '"') return;
      if (char === "\\" && next !== undefined && '"\\$`\n'.includes(next)) {
        if (next !== "\n") this.#word += next;
        this.#at++;
      } else {
        this.#noteExpansion(char, next);
        this.#word += char;
      }
    }
    this.broken = true;
  }

  #noteExpansion(char: string, next: string | undefined): void {
    if (char === "$" && EXPANSION.test(char + next)) this.#wordExpands = true;
  }

  #endWord(): void {
    const word = this.#word;
    if (word === undefined) return;
    const expanded = this.#expand(word);
    if (!expanded) this.broken = true;
    for (const each of expanded ?? [word]) {
      this.words.push(unmarkBraces(each));
      this.expands.push(this.#wordExpands);
    }
    this.#word = undefined;
    this.#wordExpands = false;
  }

  #expand(word: string): string[] | undefined {
    if (!word.includes(BRACE_MARKERS["{"])) return [word];
    const expanded = this.#expandedWords > MAX_EXPANDED_WORDS ? undefined : expandBraces(word);
    this.#expandedWords += expanded?.length ?? 0;
    return expanded;
  }
}

const ANSI_SIMPLE: Readonly<Record<string, string>> = {
  n: "\n",
  t: "\t",
  r: "\r",
  a: "\x07",
  b: "\b",
  e: "\x1B",
  E: "\x1B",
  f: "\f",
  v: "\v",
  "\\": "\\",
  "'": "'",
  '"': '"',
  "?": "?",
};

/** Reads the escape whose letter stands at the index, as `$'…'` does. */
function ansiEscape(text: string, index: number): { text: string; length: number } {
  const letter = text[index] ?? "";
  const simple = ANSI_SIMPLE[letter];
  if (simple !== undefined) return { text: simple, length: 1 };

  const octal = /^[0-7]{1,3}/.exec(text.slice(index, index + 3))?.[0];
  if (octal) return { text: String.fromCharCode(parseInt(octal, 8) & 255), length: octal.length };

  const most = { x: 2, u: 4, U: 8 }[letter];
  if (most) {
    const digits = /^[\da-f]+/i.exec(text.slice(index + 1, index + 1 + most))?.[0] ?? "";
    const code = parseInt(digits, 16);
    const isCharacter = digits !== "" && code <= 0x10ffff;
    if (!isCharacter) return { text: `\\${letter}`, length: 1 };
    return { text: String.fromCodePoint(code), length: 1 + digits.length };
  }

  const control = letter === "c" ? text[index + 1] : undefined;
  if (control !== undefined) {
    return { text: String.fromCharCode(control.charCodeAt(0) & 31), length: 2 };
  }
  return { text: `\\${letter}`, length: 1 };
}
