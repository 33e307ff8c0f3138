/** The most words that one brace expansion may make, and the most half-expanded ones it may hold. */
export const MAX_BRACE_WORDS = 256;

/** Characters that the expansion of a word may go through, repetitions of its long parts included. */
const MAX_BRACE_TEXT = 200_000;

/** Unquoted braces and commas while a word is read; quoted ones stay what they are. */
export const BRACE_MARKERS = { "{": "\uE000", ",": "\uE001", "}": "\uE002" } as const;
const { "{": OPEN, ",": COMMA, "}": CLOSE } = BRACE_MARKERS;

export const isBraceCharacter = (char: string): char is keyof typeof BRACE_MARKERS =>
  Object.hasOwn(BRACE_MARKERS, char);

export function unmarkBraces(word: string): string {
  return word.replaceAll(OPEN, "{").replaceAll(COMMA, ",").replaceAll(CLOSE, "}");
}

/** The words that a marked word expands to, in a shell's order; undefined when they are too many. */
export function expandBraces(word: string): string[] | undefined {
  const results: string[] = [];
  const waiting = [word];
  let textLeft = MAX_BRACE_TEXT;
  for (let next = waiting.pop(); next !== undefined; next = waiting.pop()) {
    textLeft -= next.length;
    const group = textLeft < 0 ? "too many" : firstBrace(next);
    if (group === "too many") return undefined;
    if (group) {
      const before = next.slice(0, group.start);
      const after = next.slice(group.end);
      waiting.push(...group.items.map((item) => before + item + after).reverse());
    } else {
      results.push(next);
    }
    if (Math.max(results.length, waiting.length) > MAX_BRACE_WORDS) return undefined;
  }
  return results;
}

interface BraceGroup {
  readonly start: number;
  readonly end: number;
  readonly items: readonly string[];
}

/** The leftmost group that expands. A group without a comma may still hold one that does. */
function firstBrace(word: string): BraceGroup | "too many" | undefined {
  const open: { readonly start: number; readonly commas: number[] }[] = [];
  let first:
    | { readonly start: number; readonly end: number; readonly commas: number[] }
    | undefined;
  for (let at = 0; at < word.length; at++) {
    const char = word[at];
    if (char === OPEN) open.push({ start: at, commas: [] });
    if (char === COMMA) open.at(-1)?.commas.push(at);
    if (char !== CLOSE) continue;
    const group = open.pop();
    if (!group || (first && first.start < group.start)) continue;
    const expands = group.commas.length > 0 || SEQUENCE.test(word.slice(group.start + 1, at));
    if (expands) first = { ...group, end: at };
  }
  if (!first) return undefined;

  const { start, end, commas } = first;
  const borders = [start, ...commas, end];
  const items =
    commas.length > 0
      ? borders.slice(1).map((border, index) => word.slice((borders[index] ?? 0) + 1, border))
      : expandSequence(word.slice(start + 1, end));
  return items === "too many" || !items ? items : { start, end: end + 1, items };
}

const SEQUENCE = /^(?:(-?\d+)\.\.(-?\d+)|([A-Za-z])\.\.([A-Za-z]))(?:\.\.(-?\d+))?$/;

/** `1..3` and `a..g..2`; undefined for any other text. */
function expandSequence(inner: string): string[] | "too many" | undefined {
  const match = SEQUENCE.exec(inner);
  if (!match) return undefined;
  const [, fromNumber, toNumber, fromLetter = "", toLetter = "", stepText] = match;
  const isNumeric = fromNumber !== undefined;
  const from = isNumeric ? Number(fromNumber) : fromLetter.charCodeAt(0);
  const to = isNumeric ? Number(toNumber) : toLetter.charCodeAt(0);
  const step = Math.abs(Number(stepText ?? 1)) || 1;
  const count = Math.floor(Math.abs(to - from) / step) + 1;
  if (count > MAX_BRACE_WORDS) return "too many";
  return Array.from({ length: count }, (_, index) => {
    const value = from + (to < from ? -step : step) * index;
    return isNumeric ? String(value) : String.fromCharCode(value);
  });
}
