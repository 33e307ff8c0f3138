import {
  COMMAND_SUBSTITUTION,
  FUNCTION_DEFINITION,
  HERE_DOCUMENT,
  PARENTHESES,
  PROCESS_SUBSTITUTION,
  UNREADABLE,
} from "./opaque-reasons.ts";
import {
  closingBackquote,
  closingParen,
  type HereDocument,
  hereDocument,
  hereText,
  lineEnd,
  stretchEnd,
} from "./shell-stretches.ts";

/** One command of a line, as it is written there. */
export interface TopLevelCommand {
  readonly text: string;
  /** It reads the output of the command before it. */
  readonly piped: boolean;
  /** How the one before it has to end for it to run. */
  readonly after: "success" | "failure" | "either";
  /** How many subshells begin with it, and how many end. */
  readonly opens: number;
  readonly closes: number;
  /** What its substitutions and here-documents hold. */
  readonly bodies: readonly string[];
}

export interface TopLevel {
  readonly parts: readonly TopLevelCommand[];
  /** The first construct whose effect can't be known. */
  readonly opaque?: string;
}

/** Words after which a command begins. */
export const LEADING_RESERVED: ReadonlySet<string> = new Set(
  "if then else elif do while until ! { (".split(" "),
);

/**
 * Cuts a command line at its operators. Bash, zsh and dash may each run it, and they read some
 * quotes and braces differently: where a command could hide from one reading, the line is opaque.
 */
export function simpleCommands(command: string): TopLevel {
  return new CommandCutter(command).cut();
}

interface PendingDocument extends HereDocument {
  readonly bodies: string[];
}

/** `${NAME}` and its plain forms. Others may hold quotes of their own, or run commands. */
const PLAIN_EXPANSION =
  /\$\{#?(?:\w+|[@*?#$!-])(?:\[[\w@*-]+\])?(?:(?::(?!\})|[#%/^,=?+-])(?:[^\s'"`\\$(){}<>|&;]|\$\w)*)?\}/y;
const QUOTED_EXPANSION =
  /\$\{#?(?:\w+|[@*?#$!-])(?:\[[\w@*-]+\])?(?:(?::(?!\})|[#%/^,=?+-])(?:[^'"`\\${}]|\$\w)*)?\}/y;

/** Dash reads `&>` as two operators, which is the same as long as only a file name follows. */
const OUTPUT_TO_FILE = /&>>?[ \t]*[\w./~+@%=-]+[ \t]*(?=[;&|)\n]|$)/y;

class CommandCutter {
  readonly #text: string;
  readonly #parts: TopLevelCommand[] = [];
  #opaque: string | undefined;
  #at = 0;

  // The command that is being read.
  #current = "";
  /** The plain characters since the last blank. */
  #word = "";
  /** The character just read, when it was a plain one. */
  #last = "";
  #wordStarts = true;
  /** The first word that isn't reserved; undefined before it. */
  #name: string | undefined;
  #opens = 0;
  #closes = 0;
  #bodies: string[] = [];
  #piped = false;
  #after: TopLevelCommand["after"] = "either";

  #subshells = 0;
  #arrays = 0;
  #documents: PendingDocument[] = [];

  constructor(text: string) {
    this.#text = text;
  }

  cut(): TopLevel {
    while (this.#at < this.#text.length) this.#readNext();
    this.#endCommand();
    return { parts: this.#parts, ...(this.#opaque === undefined ? {} : { opaque: this.#opaque }) };
  }

  #readNext(): void {
    const char = this.#text[this.#at] ?? "";
    const next = this.#text[this.#at + 1];
    switch (char) {
      case "\\":
        if (next === "\n") this.#joinLines();
        else this.#copyQuoted(stretchEnd(this.#text, this.#at));
        return;
      case "'":
        this.#copyQuoted(stretchEnd(this.#text, this.#at));
        return;
      case '"':
        this.#readDoubleQuoted();
        return;
      case "`":
        this.#readSubstitution(COMMAND_SUBSTITUTION, 1, closingBackquote);
        return;
      case "$":
        this.#readDollar(next);
        return;
      case "<":
      case ">":
        if (next === "(") this.#readSubstitution(PROCESS_SUBSTITUTION, 2, closingParen);
        else this.#readRedirection();
        return;
      case "(":
        this.#readOpeningParen(next);
        return;
      case ")":
        this.#readClosingParen();
        return;
      case "#":
        if (this.#wordStarts) this.#skipComment();
        else this.#copy(1);
        return;
      case "\n":
      case ";":
        this.#endCommand();
        this.#at++;
        if (char === "\n") this.#readDocuments();
        return;
      case "|":
        if (this.#last === ">") this.#copy(1);
        else if (next === "|") this.#readOperator(2, { after: "failure" });
        else this.#readOperator(next === "&" ? 2 : 1, { piped: true });
        return;
      case "&":
        if (this.#last === ">" || this.#last === "<") this.#copy(1);
        else if (next === "&") this.#readOperator(2, { after: "success" });
        else this.#readAmpersand();
        return;
      default:
        this.#copy(1);
    }
  }

  /** Takes characters over as plain ones. */
  #copy(length: number): void {
    const text = this.#text.slice(this.#at, this.#at + length);
    this.#at += length;
    this.#current += text;
    // No other white space separates words: a comment would begin too early and hide a command.
    this.#last = text.at(-1) ?? "";
    this.#wordStarts = " \t()<>".includes(this.#last);
    if (text === " " || text === "\t") this.#endWord();
    else this.#word += text;
  }

  #endWord(): void {
    const word = this.#word;
    this.#word = "";
    const isReserved = LEADING_RESERVED.has(word) || word === "time";
    if (word === "" || (this.#name === undefined && isReserved)) return;
    this.#name ??= word;
    // In zsh, `if [[ … ]] { … }` needs nothing around its braces.
    const isBrace = word === "{" || word === "}";
    if (isBrace && this.#name !== word && this.#name !== "function") {
      this.#note(UNREADABLE);
      this.#endCommand();
    }
  }

  #copyQuoted(end: number): void {
    this.#current += this.#text.slice(this.#at, end);
    this.#at = end;
    this.#wordStarts = false;
    this.#last = "";
    // Stands for whatever was quoted: only plain characters have a meaning here.
    this.#word += "\\ ";
  }

  #note(reason: string): void {
    this.#opaque ??= reason;
  }

  #joinLines(): void {
    // The next line may complete an operator that this one begins.
    if (this.#last !== "" && "$<>(".includes(this.#last)) this.#note(UNREADABLE);
    this.#at += 2;
  }

  #readDollar(next: string | undefined): void {
    if (next === "'") {
      const end = stretchEnd(this.#text, this.#at);
      // To dash, the backslash means nothing and the quote closes.
      if (this.#text.slice(this.#at, end).includes("\\'")) this.#note(UNREADABLE);
      this.#copyQuoted(end);
    } else if (next === "(") {
      this.#readSubstitution(COMMAND_SUBSTITUTION, 2, closingParen);
    } else {
      if (!isPlainExpansion(this.#text, this.#at, PLAIN_EXPANSION)) this.#note(UNREADABLE);
      this.#copy(1);
    }
  }

  #readSubstitution(
    reason: string,
    opening: number,
    closing: (text: string, from: number) => number,
  ): void {
    this.#note(reason);
    const start = this.#at + opening;
    const close = closing(this.#text, start);
    const end = close === -1 ? this.#text.length : close;
    this.#bodies.push(this.#text.slice(start, end));
    this.#copyQuoted(Math.min(end + 1, this.#text.length));
  }

  #readDoubleQuoted(): void {
    const text = this.#text;
    const end = stretchEnd(text, this.#at);
    for (let at = this.#at + 1; at < end; at++) {
      const char = text[at];
      const isParen = char === "$" && text[at + 1] === "(";
      if (char === "\\") {
        at++;
      } else if (isParen || char === "`") {
        this.#note(COMMAND_SUBSTITUTION);
        const close = isParen ? closingParen(text, at + 2) : closingBackquote(text, at + 1);
        const bodyEnd = close === -1 ? end : close;
        this.#bodies.push(text.slice(at + (isParen ? 2 : 1), bodyEnd));
        at = bodyEnd;
      } else if (char === "$" && !isPlainExpansion(text, at, QUOTED_EXPANSION)) {
        this.#note(UNREADABLE);
      }
    }
    this.#copyQuoted(end);
  }

  #readRedirection(): void {
    const operator = /[<>]{1,3}/y;
    operator.lastIndex = this.#at;
    const [found = ""] = operator.exec(this.#text) ?? [];
    if (found === "<<") {
      this.#note(HERE_DOCUMENT);
      this.#documents.push({
        ...hereDocument(this.#text, this.#at + 2),
        bodies: this.#bodies,
      });
    }
    this.#copy(found === "<<" || found === "<<<" ? found.length : 1);
  }

  #readOpeningParen(next: string | undefined): void {
    if (this.#definesFunction()) {
      this.#note(FUNCTION_DEFINITION);
      this.#copy(closingParen(this.#text, this.#at + 1) + 1 - this.#at);
      this.#endCommand();
    } else if (this.#name === undefined && /^\(*$/.test(this.#word)) {
      // Arithmetic to some shells: there, neither quotes nor `#` mean what they mean in commands.
      if (next === "(") this.#note(UNREADABLE);
      this.#opens++;
      this.#subshells++;
      this.#copy(1);
      this.#word = "";
    } else if (this.#name === undefined && /^\w+\+?=$/.test(this.#word)) {
      this.#arrays++;
      this.#copy(1);
      this.#name = "";
    } else {
      // Zsh runs commands from some of these, and `=(…)` is a process substitution there.
      const reason = this.#word === "=" ? PROCESS_SUBSTITUTION : PARENTHESES;
      this.#readSubstitution(reason, 1, closingParen);
      if (this.#name === "case") this.#endCommand();
    }
  }

  #definesFunction(): boolean {
    const emptyParens = /\((?:[ \t]|\\\n)*\)/y;
    emptyParens.lastIndex = this.#at;
    return emptyParens.test(this.#text);
  }

  #readClosingParen(): void {
    this.#copy(1);
    if (this.#arrays > 0) {
      this.#arrays--;
      return;
    }
    const followed = /[ \t]*[^\s;&|<>)\d]/y;
    followed.lastIndex = this.#at;
    if (this.#subshells > 0) {
      this.#subshells--;
      this.#closes++;
      if (!followed.test(this.#text)) return;
    }
    // It ended a pattern of a case statement, and a command follows.
    this.#endCommand();
  }

  #readAmpersand(): void {
    OUTPUT_TO_FILE.lastIndex = this.#at;
    const [output] = OUTPUT_TO_FILE.exec(this.#text) ?? [];
    if (output) this.#copy(output.length);
    else this.#readOperator(1, {});
  }

  #readOperator(
    length: number,
    { piped = false, after = "either" }: Partial<TopLevelCommand>,
  ): void {
    this.#endCommand();
    this.#at += length;
    this.#piped = piped;
    this.#after = after;
  }

  #skipComment(): void {
    this.#at = lineEnd(this.#text, this.#at);
    this.#endCommand();
  }

  /** The texts of the here-documents that the line just ended asked for. */
  #readDocuments(): void {
    for (const document of this.#documents.splice(0)) {
      const { end, next } = hereText(this.#text, this.#at, document);
      document.bodies.push(this.#text.slice(this.#at, end));
      this.#at = next;
    }
  }

  #endCommand(): void {
    const text = trimBlanks(this.#current);
    if (text !== "") {
      this.#parts.push({
        text,
        piped: this.#piped,
        after: this.#after,
        opens: this.#opens,
        closes: this.#closes,
        bodies: this.#bodies,
      });
      // An operator at a line's end is for the command on the next line.
      this.#piped = false;
      this.#after = "either";
      this.#opens = 0;
      this.#closes = 0;
      this.#bodies = [];
    }
    this.#current = "";
    this.#word = "";
    this.#last = "";
    this.#wordStarts = true;
    this.#name = undefined;
  }
}

/** Whether a `$` begins nothing but a plain expansion, or none at all. */
function isPlainExpansion(text: string, at: number, plain: RegExp): boolean {
  const next = text[at + 1];
  if (next === "[") return false;
  if (next !== "{") return !(next === "\\" && text[at + 2] === "\n");
  plain.lastIndex = at;
  return plain.test(text);
}

/** `trim` would also take a no-break space, which belongs to the command's name. */
export function trimBlanks(text: string): string {
  let start = 0;
  let end = text.length;
  while (start < end && " \t\n".includes(text[start] ?? "")) start++;
  while (end > start && " \t\n".includes(text[end - 1] ?? "")) end--;
  return text.slice(start, end);
}
