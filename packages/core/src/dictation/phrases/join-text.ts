/** Scripts that put no spaces between words, and their punctuation. */
const WITHOUT_SPACES =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\u3000-\u303f\uff00-\uffef]/u;

/** One text after the other, with a space between them where their script has one. */
export function joinText(left: string, right: string): string {
  const [start, end] = [left.trimEnd(), right.trim()];
  if (!start || !end) return start || end;
  const touching = [[...start].at(-1), [...end][0]];
  const isTight = touching.every((letter = "") => WITHOUT_SPACES.test(letter));
  return isTight ? start + end : `${start} ${end}`;
}
