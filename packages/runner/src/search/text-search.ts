import { closeSync, fstatSync, openSync, readSync } from "node:fs";

/** Larger files are searched in parts, so a match or context across a border is missed. */
const PART_BYTES = 32 * 1024 * 1024;
/** Kept from file to file; only its used pages take memory. */
let buffer: Buffer | undefined;

/**
 * The file's text in parts that end with a line, its line breaks as "\n" unless `exact`. A file
 * with a zero byte has none.
 */
export function* textParts(path: string, exact: boolean): Generator<string> {
  let file: number;
  try {
    file = openSync(path, "r");
  } catch {
    // Gone since its folder was read, or closed to us.
    return;
  }
  buffer ??= Buffer.allocUnsafeSlow(PART_BYTES);
  try {
    // Reading one that the system makes up, such as its log, might wait forever.
    if (fstatSync(file).size === 0) return;
    for (let kept = 0, isFirst = true; ; isFirst = false) {
      const length = kept + readPart(file, buffer.subarray(kept));
      if (length === 0 || buffer.subarray(0, length).includes(0)) return;
      const isLast = length < PART_BYTES;
      const end = isLast ? length : buffer.lastIndexOf("\n") + 1 || length;
      const text = buffer.toString("utf8", 0, end);
      const fresh = isFirst && text.startsWith("\ufeff") ? text.slice(1) : text;
      yield exact ? fresh : fresh.replaceAll("\r\n", "\n");
      if (isLast) return;
      buffer.copyWithin(0, end, length);
      kept = length - end;
    }
  } finally {
    closeSync(file);
  }
}

/** One file that the disk or the system doesn't give out must not end a search. */
function readPart(file: number, into: Buffer): number {
  try {
    return readSync(file, into);
  } catch {
    return 0;
  }
}

/** The numbers, from 0, of the lines that a match touches. */
export function matchedLines(text: string, pattern: RegExp, multiline: boolean): number[] {
  const lines: number[] = [];
  let line = 0;
  let end = endOfLine(text, 0);
  const goTo = (offset: number) => {
    while (end < offset) {
      end = endOfLine(text, end + 1);
      line++;
    }
    if (line !== lines.at(-1)) lines.push(line);
  };
  pattern.lastIndex = 0;
  for (let match = pattern.exec(text); match; match = pattern.exec(text)) {
    const { index } = match;
    // Behind a last line break there is no further line.
    if (index === text.length && text.endsWith("\n")) break;
    goTo(index);
    const matchEnd = index + match[0].length;
    while (end < matchEnd - 1) goTo(end + 1);
    pattern.lastIndex = multiline ? Math.max(matchEnd, index + 1) : end + 1;
  }
  return lines;
}

function endOfLine(text: string, start: number): number {
  const end = text.indexOf("\n", start);
  return end === -1 ? text.length : end;
}
