/*
 * Judges whether a report's title or description says enough to be useful, and gives back the
 * sentence to show, or null when it passes. The checks run from plain to subtle: empty, too long,
 * one letter held down, too little content, one word repeated. The first that fails decides, so
 * later checks can rely on the earlier ones.
 */
import { REPORT_LIMITS } from "./report-limits.ts";

/**
 * `min` counts letters and digits after long runs are shortened, `max` the whole trimmed text, and
 * `words` the words that contain a letter.
 */
const FIELDS = {
  title: {
    min: REPORT_LIMITS.titleMin,
    max: REPORT_LIMITS.titleMax,
    words: 2,
    empty: "Give it a title.",
    short: "Make the title a few words long.",
  },
  description: {
    min: REPORT_LIMITS.descriptionMin,
    max: REPORT_LIMITS.descriptionMax,
    words: 4,
    empty: "Describe it in a sentence or two.",
    short: "Say a little more: what happened, and what you expected.",
  },
} as const;

/** These scripts put no spaces between words, so their words aren't counted. */
const WITHOUT_SPACES = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}]/u;

/** The first complaint about a text that is too thin to be of use in a problem report. */
export function reportTextProblem(field: "title" | "description", text: string): string | null {
  const rules = FIELDS[field];
  const trimmed = text.trim();
  if (trimmed === "") return rules.empty;
  if (trimmed.length > rules.max) {
    return `That's too long: at most ${rules.max.toLocaleString("en-US")} characters.`;
  }
  // One letter and five repeats of it, so six in a row, whatever their case.
  if (/(\p{L})\1{5}/iu.test(trimmed)) return "Leave out the repeated characters.";

  // Runs of three or more shrink to two before punctuation goes, so padding can't reach the
  // minimum: "Crash aaaaa" counts as "Crashaa", 7 characters.
  const meaningful = trimmed.replace(/(.)\1{2,}/gsu, "$1$1").replace(/[^\p{L}\p{N}]/gu, "");
  const words = trimmed
    .toLowerCase()
    .split(/[^\p{L}\p{N}]+/u)
    .filter((word) => /\p{L}/u.test(word));
  const tooFewWords = words.length < rules.words && !WITHOUT_SPACES.test(trimmed);
  if (meaningful.length < rules.min || tooFewWords) return rules.short;
  // Fewer than five different characters is filler such as "abab abab", however long it is.
  if (new Set(meaningful.toLowerCase()).size < 5) return rules.short;
  // Below six words a repeated word is no sign of filler. With 7 words the limit is 3.5, so four
  // equal ones are refused.
  if (words.length >= 6 && mostFrequentCount(words) > words.length / 2) {
    return "Say it in your own words rather than one word repeated.";
  }
  return null;
}

/**
 * Needs at least one word: the maximum of nothing would be -Infinity. The caller has six or more,
 * already in lower case, so "Crash" and "crash" count together.
 */
function mostFrequentCount(words: readonly string[]): number {
  const counts = new Map<string, number>();
  for (const word of words) counts.set(word, (counts.get(word) ?? 0) + 1);
  return Math.max(...counts.values());
}
