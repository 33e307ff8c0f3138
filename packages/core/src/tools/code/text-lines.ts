import { cutText } from "../../cut-text.ts";

export const MAX_LINE_CHARS = 2_000;

/** A text's lines without their ends; a line break at the end begins no further line. */
export function splitLines(text: string): string[] {
  const lines = text.split("\n").map(withoutCr);
  if (lines.at(-1) === "") lines.pop();
  return lines;
}

export const withoutCr = (line: string): string => (line.endsWith("\r") ? line.slice(0, -1) : line);

/** As models and people are shown a line: a long one ends with a note on what is missing. */
export function clipLine(line: string): string {
  if (line.length <= MAX_LINE_CHARS) return line;
  const start = cutText(line, MAX_LINE_CHARS);
  return `${start}… [line cut off, ${line.length - start.length} more characters]`;
}

export const numberLines = (lines: readonly string[], first: number): string =>
  lines.map((line, index) => `${String(first + index).padStart(6)}\t${line}`).join("\n");

const READ_PREFIX = /^ *\d+\t/;

/** The lines without the numbers that `numberLines` put before some of them. */
export const withoutNumbers = (text: string): string =>
  text
    .split("\n")
    .map((line) => line.replace(READ_PREFIX, ""))
    .join("\n");

export const isNumbered = (text: string): boolean =>
  text.split("\n").every((line) => READ_PREFIX.test(line));

export const plural = (count: number, word: string): string =>
  `${count} ${word}${count === 1 ? "" : "s"}`;
