/**
 * Cuts of text, counted in UTF-16 code units. None leaves half an emoji behind: strict services
 * refuse such a text, and every later request that holds it.
 */

/** The beginning of a text. */
export function cutText(text: string, maxChars: number): string {
  return text.slice(0, isInsidePair(text, maxChars) ? maxChars - 1 : maxChars);
}

/** The end of a text. */
export function cutToEnd(text: string, maxChars: number): string {
  const start = Math.max(0, text.length - maxChars);
  return text.slice(isInsidePair(text, start) ? start + 1 : start);
}

/**
 * The first 60% and the last 40% of what may stay of a long text, around a note that tells how many
 * characters are missing. The note comes on top of `maxChars`.
 */
export function headTail(
  text: string,
  maxChars: number,
  note: (missingChars: number) => string,
): string {
  if (text.length <= maxChars) return text;
  const headChars = Math.ceil(maxChars * 0.6);
  const head = cutText(text, headChars);
  const tail = cutToEnd(text, maxChars - headChars);
  return `${head}\n${note(text.length - head.length - tail.length)}\n${tail}`;
}

/** Whether the position parts the two halves of one character. */
const isInsidePair = (text: string, position: number) =>
  (text.codePointAt(position - 1) ?? 0) > 0xffff;
