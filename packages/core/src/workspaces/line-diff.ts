/** Compares two versions of a text by lines and writes the difference as `git diff` does. */

/** One step of an edit script: " " for a line of both texts, "-" of the old and "+" of the new. */
export interface LineOp {
  readonly kind: " " | "-" | "+";
  readonly text: string;
}

/** The most inserted and deleted lines for which the shortest edit script is searched. */
const MAX_EDITS = 2_000;
/** Unchanged lines before and after each change. */
const CONTEXT = 3;
/** Ends a last line that has no line feed, so that it differs from the same line with one. */
const NO_NEWLINE = "\0";

/**
 * The unified diff of one file, or the empty text when nothing changed. An absent text means that
 * the file didn't exist before, or no longer exists after.
 */
export function unifiedDiff(
  path: string,
  before: string | undefined,
  after: string | undefined,
  context = CONTEXT,
): string {
  if (before === after) return "";
  const from = before === undefined ? "/dev/null" : `a/${path}`;
  const to = after === undefined ? "/dev/null" : `b/${path}`;
  let header = `diff --git a/${path} b/${path}\n`;
  if (before === undefined) header += "new file mode 100644\n";
  if (after === undefined) header += "deleted file mode 100644\n";

  if (before?.includes("\0") || after?.includes("\0")) {
    return `${header}Binary files ${from} and ${to} differ\n`;
  }
  const changes = hunks(editScript(lines(before ?? ""), lines(after ?? "")), context);
  if (changes.length === 0) return header;
  return `${header}--- ${from}\n+++ ${to}\n${changes.join("")}`;
}

/** The edit script between two texts; it doesn't tell whether a last line ended in a line feed. */
export function lineChanges(before: string, after: string): LineOp[] {
  return editScript(lines(before), lines(after)).map(({ kind, text }) => ({
    kind,
    text: withoutMark(text),
  }));
}

const withoutMark = (text: string) => (text.endsWith(NO_NEWLINE) ? text.slice(0, -1) : text);

function lines(text: string): string[] {
  if (!text) return [];
  const pieces = text.split("\n");
  const last = pieces.pop();
  if (last) pieces.push(last + NO_NEWLINE);
  return pieces;
}

function editScript(before: readonly string[], after: readonly string[]): LineOp[] {
  const shorter = Math.min(before.length, after.length);
  let head = 0;
  while (head < shorter && before[head] === after[head]) head++;
  let tail = 0;
  while (tail < shorter - head && before.at(-1 - tail) === after.at(-1 - tail)) tail++;

  const oldMiddle = before.slice(head, before.length - tail);
  const newMiddle = after.slice(head, after.length - tail);
  return [
    ...steps(" ", before.slice(0, head)),
    ...(myers(oldMiddle, newMiddle, MAX_EDITS) ?? [
      ...steps("-", oldMiddle),
      ...steps("+", newMiddle),
    ]),
    ...steps(" ", before.slice(before.length - tail)),
  ];
}

const steps = (kind: LineOp["kind"], texts: readonly string[]): LineOp[] =>
  texts.map((text) => ({ kind, text }));

/**
 * The shortest edit script by E. W. Myers' greedy algorithm, or null when it needs more edits than
 * the limit. `furthest` holds for each diagonal (old line minus new line) how far in the old text
 * a path with the round's number of edits gets.
 */
function myers(before: readonly string[], after: readonly string[], limit: number) {
  const size = before.length + after.length;
  const centre = size + 1;
  const furthest = new Int32Array(2 * size + 3);
  const rounds: Int32Array[] = [];

  for (let edits = 0; edits <= Math.min(size, limit); edits++) {
    rounds.push(furthest.slice(centre - edits, centre + edits + 1));
    for (let diagonal = -edits; diagonal <= edits; diagonal += 2) {
      const left = furthest[centre + diagonal - 1] ?? 0;
      const right = furthest[centre + diagonal + 1] ?? 0;
      const inserts = diagonal === -edits || (diagonal !== edits && left < right);
      let x = inserts ? right : left + 1;
      while (x < before.length && x - diagonal < after.length && before[x] === after[x - diagonal])
        x++;
      furthest[centre + diagonal] = x;
      if (x >= before.length && x - diagonal >= after.length) {
        return backtrack(rounds, before, after);
      }
    }
  }
  return null;
}

function backtrack(
  rounds: readonly Int32Array[],
  before: readonly string[],
  after: readonly string[],
): LineOp[] {
  const script: LineOp[] = [];
  let x = before.length;
  let y = after.length;
  for (let edits = rounds.length - 1; edits >= 0; edits--) {
    let previousX = 0;
    let previousY = 0;
    if (edits > 0) {
      // A round's record begins at the diagonal -edits.
      const reached = (diagonal: number) => rounds[edits]?.[diagonal + edits] ?? 0;
      const diagonal = x - y;
      const inserted =
        diagonal === -edits ||
        (diagonal !== edits && reached(diagonal - 1) < reached(diagonal + 1));
      const previous = inserted ? diagonal + 1 : diagonal - 1;
      previousX = reached(previous);
      previousY = previousX - previous;
    }
    while (x > previousX && y > previousY) {
      x--;
      y--;
      script.push({ kind: " ", text: before[x] ?? "" });
    }
    if (edits === 0) break;
    if (x === previousX) script.push({ kind: "+", text: after[--y] ?? "" });
    else script.push({ kind: "-", text: before[--x] ?? "" });
  }
  return script.reverse();
}

function hunks(script: readonly LineOp[], context: number): string[] {
  const numbers = lineNumbers(script);
  return changeGroups(script, context).map(([first, last]) => {
    const start = Math.max(0, first - context);
    const covered = script.slice(start, last + context + 1);
    const { before = 1, after = 1 } = numbers[start] ?? {};
    const oldRange = range(before, covered, "+");
    const newRange = range(after, covered, "-");
    return `@@ -${oldRange} +${newRange} @@\n${covered.map(hunkLine).join("")}`;
  });
}

/** For each step the numbers that the next line has in either text. */
function lineNumbers(script: readonly LineOp[]) {
  let before = 1;
  let after = 1;
  return script.map(({ kind }) => {
    const numbers = { before, after };
    if (kind !== "+") before++;
    if (kind !== "-") after++;
    return numbers;
  });
}

/** The first and last changed steps of each hunk: changes whose context would meet share one. */
function changeGroups(script: readonly LineOp[], context: number): [number, number][] {
  const groups: [number, number][] = [];
  for (const [position, { kind }] of script.entries()) {
    if (kind === " ") continue;
    const group = groups.at(-1);
    if (group && position - group[1] <= 2 * context) group[1] = position;
    else groups.push([position, position]);
  }
  return groups;
}

/** "first line,number of lines" of one side of a hunk, whose lines are not of the `other` kind. */
function range(firstLine: number, covered: readonly LineOp[], other: "+" | "-"): string {
  const count = covered.filter(({ kind }) => kind !== other).length;
  return `${count === 0 ? firstLine - 1 : firstLine},${count}`;
}

function hunkLine({ kind, text }: LineOp): string {
  const line = `${kind}${withoutMark(text)}\n`;
  return text.endsWith(NO_NEWLINE) ? `${line}\\ No newline at end of file\n` : line;
}
