import { words } from "./shell-lexer.ts";

/** Where the quoted stretch, substitution, escape or plain character that begins at `at` ends. */
export function stretchEnd(text: string, at: number): number {
  const orEnd = (closing: number) => (closing === -1 ? text.length : closing + 1);
  const char = text[at] ?? "";
  const next = text[at + 1];
  if (char === "\\") return Math.min(at + 2, text.length);
  if (char === "'") return orEnd(text.indexOf("'", at + 1));
  if (char === '"') return orEnd(closingQuote(text, at + 1));
  if (char === "`") return orEnd(closingBackquote(text, at + 1));
  if (char === "$" && next === "'") return orEnd(closingAnsiQuote(text, at + 2));
  if (next === "(" && "$<>".includes(char)) return orEnd(closingParen(text, at + 2));
  return at + 1;
}

/** The index of the `)` that closes what was opened before `from`, or -1. */
export function closingParen(command: string, from: number): number {
  return closing(command, from, "(");
}

function closingQuote(command: string, from: number): number {
  return closing(command, from, '"');
}

export function closingBackquote(command: string, from: number): number {
  return unescaped(command, from, "`");
}

const closingAnsiQuote = (text: string, from: number) => unescaped(text, from, "'");

function unescaped(text: string, from: number, wanted: string): number {
  for (let at = from; at < text.length; at++) {
    if (text[at] === "\\") at++;
    else if (text[at] === wanted) return at;
  }
  return -1;
}

/** Quotes may stand in substitutions that stand in quotes, so all that is open is kept on a stack. */
function closing(text: string, from: number, opened: "(" | '"'): number {
  const open: string[] = [opened];
  const documents: HereDocument[] = [];
  let wordStarts = true;
  let at = from;
  while (at < text.length) {
    const char = text[at] ?? "";
    const next = text[at + 1];
    const isQuoted = open.at(-1) === '"';
    const closes = isQuoted ? char === '"' : char === ")";
    if (closes && open.length === 1) return at;

    if (closes) open.pop();
    if (char === "$" && next === "(") open.push("(");
    else if (!isQuoted && (char === '"' || char === "(")) open.push(char);

    if (!isQuoted && char === "#" && wordStarts) {
      at = lineEnd(text, at);
    } else if (!isQuoted && char === "\n") {
      at = documents.splice(0).reduce((start, each) => hereText(text, start, each).next, at + 1);
      wordStarts = true;
    } else if (!isQuoted && text.startsWith("<<", at)) {
      const isString = text[at + 2] === "<";
      if (!isString) documents.push(hereDocument(text, at + 2));
      at += isString ? 3 : 2;
    } else {
      const isNested = char === "$" && next === "(";
      const skips = char === "\\" || char === "`" || (!isQuoted && (char === "'" || char === "$"));
      wordStarts = /[\s;&|()<>]/.test(char) || (wordStarts && char === "\\" && next === "\n");
      if (isNested) at += 2;
      else at = skips ? stretchEnd(text, at) : at + 1;
    }
  }
  return -1;
}

/** A text that follows the line that asks for it, up to a line that holds only the end word. */
export interface HereDocument {
  readonly endWord: string;
  readonly dropsTabs: boolean;
  /** With a quoted end word, a backslash at a line's end doesn't join it with the next. */
  readonly joinsLines: boolean;
}

/** Reads what follows `<<`. */
export function hereDocument(text: string, from: number): HereDocument {
  const dropsTabs = text[from] === "-";
  let start = dropsTabs ? from + 1 : from;
  while (text[start] === " " || text[start] === "\t") start++;
  const written = text.slice(start, endWordEnd(text, start));
  return { endWord: words(written)[0] ?? "", dropsTabs, joinsLines: !/['"\\]/.test(written) };
}

/** Where the document that begins at `from` has its end line, and where the commands go on. */
export function hereText(
  text: string,
  from: number,
  { endWord, dropsTabs, joinsLines }: HereDocument,
): { readonly end: number; readonly next: number } {
  let isJoined = false;
  let start = from;
  while (start < text.length) {
    const end = lineEnd(text, start);
    const line = text.slice(start, end);
    const compared = dropsTabs ? line.replace(/^\t+/, "") : line;
    if (!isJoined && compared === endWord)
      return { end: start, next: Math.min(end + 1, text.length) };
    isJoined = joinsLines && endsInBackslash(line);
    start = end + 1;
  }
  return { end: text.length, next: text.length };
}

/** An end word is taken as written, so nothing can be nested in it. */
function endWordEnd(text: string, from: number): number {
  let quote = "";
  let at = from;
  for (; at < text.length; at++) {
    const char = text[at] ?? "";
    if (quote === "" && " \t\n;&|<>()".includes(char)) break;
    if (char === quote) quote = "";
    else if (quote === "" && (char === "'" || char === '"')) quote = char;
    else if (quote === "" && char === "\\") at++;
  }
  return at;
}

/** The end of the word that begins at `at`, however it is quoted. */
export function wordEnd(text: string, at: number): number {
  let end = at;
  while (end < text.length && !" \t\n;&|<>()".includes(text[end] ?? ""))
    end = stretchEnd(text, end);
  return end;
}

export function lineEnd(text: string, from: number): number {
  const end = text.indexOf("\n", from);
  return end === -1 ? text.length : end;
}

function endsInBackslash(line: string): boolean {
  let count = 0;
  while (line[line.length - 1 - count] === "\\") count++;
  return count % 2 === 1;
}
