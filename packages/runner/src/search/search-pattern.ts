import { invalidParams } from "../errors.ts";

export interface PatternOptions {
  readonly ignoreCase: boolean;
  /** Matches may span lines, and "." is any character. */
  readonly multiline: boolean;
}

/**
 * The regular expression of a pattern in ripgrep's syntax, which is what callers promise to those
 * who write one. Outside the multiline mode no part of it matches a line break, so that a match
 * never leaves its line.
 */
export function searchPattern(pattern: string, { ignoreCase, multiline }: PatternOptions): RegExp {
  const flags = /^\(\?([a-z]*)(?:-([a-z]*))?\)/.exec(pattern);
  const [prefix = "", on = "", off = ""] = flags ?? [];
  if (/[^imsu]/.test(on + off)) {
    throw invalidParams(`Invalid pattern: the flags "${prefix}" aren't supported`);
  }
  const ignores = (ignoreCase || on.includes("i")) && !off.includes("i");
  const source = new Translator(pattern.slice(prefix.length), multiline).translate();
  try {
    return new RegExp(source, ignores ? "gmvi" : "gmv");
  } catch (error) {
    const reason = error instanceof Error ? error.message.split(": ").at(-1) : error;
    throw invalidParams(`Invalid pattern: ${reason}`);
  }
}

/** The POSIX classes, such as the one in `[[:alpha:]_]`. */
const posixClasses = new Map([
  ["alnum", "0-9A-Za-z"],
  ["alpha", "A-Za-z"],
  ["ascii", "\\x00-\\x7f"],
  ["blank", "\\t\\x20"],
  ["cntrl", "\\x00-\\x1f\\x7f"],
  ["digit", "0-9"],
  ["graph", "\\x21-\\x7e"],
  ["lower", "a-z"],
  ["print", "\\x20-\\x7e"],
  ["punct", "\\x21-\\x2f\\x3a-\\x40\\x5b-\\x60\\x7b-\\x7e"],
  ["space", "\\t\\n\\v\\f\\r\\x20"],
  ["upper", "A-Z"],
  ["word", "0-9A-Za-z_"],
  ["xdigit", "0-9A-Fa-f"],
]);

/** The shorter `[^]` matches nothing in Node.js 20 under the flag "v". */
const ANY = "[\\s\\S]";
const UNICODE_WORD = "[\\p{Alphabetic}\\p{M}\\p{Nd}\\p{Pc}\\p{Join_Control}]";

/** Rewrites a pattern, from left to right, for the flags "m" and "v". */
class Translator {
  readonly #pattern: string;
  readonly #multiline: boolean;
  /** The engine's own idea of a word knows only ASCII letters, and is faster. */
  readonly #word: string | null;
  #at = 0;

  constructor(pattern: string, multiline: boolean) {
    this.#pattern = pattern;
    this.#multiline = multiline;
    this.#word = /[^\x00-\x7f]/.test(pattern) ? UNICODE_WORD : null;
  }

  translate(): string {
    let source = "";
    while (this.#at < this.#pattern.length) source += this.#part();
    return source;
  }

  #part(): string {
    const repetition = this.#take(/\{\d*(?:,\d*)?\}/y);
    if (repetition && /\d/.test(repetition)) return repetition.replace("{,", "{0,");
    if (repetition) return repetition.replace(/[{}]/g, "\\$&");
    const group = this.#take(/\(\?P?</y);
    if (group) return "(?<";
    if (this.#take(/\[/y)) return this.#inLine(this.#characterClass());
    if (this.#take(/\./y)) return this.#multiline ? ANY : "[^\\n]";
    if (this.#take(/\\/y)) return this.#escape();
    const character = this.#take(/./suy) ?? "";
    if (character === "\n") this.#refuseLineBreak();
    return /[{}\]]/.test(character) ? `\\${character}` : character;
  }

  /** What follows a backslash outside a character class. */
  #escape(): string {
    const word = this.#word ?? "\\w";
    const edge = this.#take(/<|>|b\{start\}|b\{end\}/y);
    if (edge) return /<|start/.test(edge) ? `(?<!${word})(?=${word})` : `(?<=${word})(?!${word})`;
    if (this.#take(/A/y)) return `(?<!${ANY})`;
    if (this.#take(/z/y)) return `(?!${ANY})`;
    if (this.#word && this.#take(/b/y)) {
      return `(?:(?<=${word})(?!${word})|(?<!${word})(?=${word}))`;
    }
    const simple = this.#take(/[bB1-9]|k<\w+>/y);
    if (simple) return `\\${simple}`;
    if (this.#pattern[this.#at] === "n") this.#refuseLineBreak();
    const set = this.#set();
    return set ? this.#inLine(set) : this.#escapedCharacter(/[\^$\\.*+?()[\]{}|/]/);
  }

  /** A named set of characters, such as `\d` or `\p{Greek}`, whose backslash was taken. */
  #set(): string | null {
    if (this.#word && this.#take(/w/y)) return this.#word;
    if (this.#word && this.#take(/W/y)) return `[^${this.#word}]`;
    const short = this.#take(/[dDsSwW]/y);
    if (short) return `\\${short}`;
    const property = this.#take(/[pP](?:\{[^}]*\}|\w)/y);
    if (!property) return null;
    const negated = property.startsWith("P") !== property.startsWith("{^", 1);
    const name = property.slice(1).replace(/[{}^]/g, "");
    const kind = negated ? "\\P" : "\\p";
    return isProperty(name) ? `${kind}{${name}}` : `${kind}{Script=${name}}`;
  }

  /** A single character whose backslash was taken; `special` are those that keep it. */
  #escapedCharacter(special: RegExp): string {
    const code = this.#take(/x\{[0-9A-Fa-f]+\}|x[0-9A-Fa-f]{2}|u\{[0-9A-Fa-f]+\}|u[0-9A-Fa-f]{4}/y);
    if (code) return code.startsWith("x{") ? `\\u${code.slice(1)}` : `\\${code}`;
    const character = this.#take(/./suy);
    if (character === null) throw invalidParams("Invalid pattern: it ends in a backslash");
    if (character === "a") return "\\x07";
    if (/[fnrtv0]/.test(character)) return `\\${character}`;
    if (/[A-Za-z0-9]/.test(character)) {
      throw invalidParams(`Invalid pattern: unknown escape sequence \\${character}`);
    }
    return special.test(character) ? `\\${character}` : character;
  }

  /** A character class whose opening bracket was taken. */
  #characterClass(): string {
    const negation = this.#take(/\^/y) ?? "";
    // The engine takes only whole sets beside an operator such as "&&".
    let operands = "";
    // A closing bracket that comes first stands for itself.
    let set = this.#take(/\]/y) ? "\\]" : "";
    while (!this.#take(/\]/y)) {
      if (this.#at >= this.#pattern.length) {
        throw invalidParams("Invalid pattern: a character class isn't closed");
      }
      const operator = this.#take(/&&|--/y);
      if (operator) operands += `[${set}]${operator}`;
      set = operator ? "" : set + this.#classMember();
    }
    return operands ? `[${negation}${operands}[${set}]]` : `[${negation}${set}]`;
  }

  #classMember(): string {
    const posix = this.#take(/\[:\^?\w+:\]/y);
    if (posix) {
      const characters = posixClasses.get(posix.replace(/[^a-z]/g, ""));
      if (!characters) throw invalidParams(`Invalid pattern: there is no class ${posix}`);
      return posix.includes("^") ? `[^${characters}]` : characters;
    }
    if (this.#take(/\[/y)) return this.#characterClass();
    const from = this.#classCharacter();
    // A hyphen at the end of the class stands for itself.
    return this.#take(/-(?![\]-])/y) ? `${from}-${this.#classCharacter()}` : from;
  }

  #classCharacter(): string {
    const special = /[\^$\\.*+?()[\]{}|/&\-!#%,:;<=>@`~]/;
    if (this.#take(/\\/y)) return this.#set() ?? this.#escapedCharacter(special);
    const character = this.#take(/./suy) ?? "";
    return special.test(character) ? `\\${character}` : character;
  }

  #inLine(set: string): string {
    return this.#multiline ? set : `[${set}--[\\n]]`;
  }

  #refuseLineBreak(): void {
    if (this.#multiline) return;
    throw invalidParams("Invalid pattern: a line break can only match with multiline set");
  }

  /** Moves past what a sticky expression matches here. */
  #take(expression: RegExp): string | null {
    expression.lastIndex = this.#at;
    const match = expression.exec(this.#pattern);
    if (match) this.#at += match[0].length;
    return match?.[0] ?? null;
  }
}

function isProperty(name: string): boolean {
  try {
    new RegExp(`\\p{${name}}`, "v");
    return true;
  } catch {
    return false;
  }
}
