/*
 * Runs the dictation schemas and the label lookup on literal values, mostly right at their limits,
 * so a changed bound or pattern shows up here.
 */
import { expect, test } from "vitest";
import {
  DICTATION_LANGUAGES,
  DictationAudio,
  DictationLanguage,
  DictationStart,
  dictationLanguageLabel,
} from "./dictation.ts";

test("stored languages have names", () => {
  for (const code of ["auto", "", null, undefined]) {
    expect(dictationLanguageLabel(code)).toBe("Auto");
  }
  // The lookup is exact and case-sensitive: `xx` isn't offered and `DE` doesn't match `de`, so
  // both come back unchanged.
  expect(["de", "no", "xx", "DE"].map(dictationLanguageLabel)).toEqual([
    "German",
    "Norwegian",
    "xx",
    "DE",
  ]);
});

test("every offered language can be stored, once", () => {
  const codes = DICTATION_LANGUAGES.map(({ code }) => DictationLanguage.parse(code));
  expect(new Set(codes).size).toBe(48);
});

test("what a dictation starts with", () => {
  expect(DictationStart.parse({ language: "en", hints: [" main.ts "] }).hints).toEqual(["main.ts"]);
  for (const language of ["EN", "eng", ""]) {
    expect(DictationStart.safeParse({ language }).error?.issues[0]?.message).toBe(
      "A two-letter language code, or auto",
    );
  }
  // 51 hints are one over the limit, and two spaces are trimmed to an empty string before the
  // minimum length is checked.
  for (const hints of [Array(51).fill("word"), ["  "]]) {
    expect(DictationStart.safeParse({ language: "auto", hints }).success).toBe(false);
  }
});

test("a chunk holds at most two seconds of sound", () => {
  // 64,000 bytes become ceil(64,000 / 3) * 4 = 85,336 Base64 characters, exactly the schema's
  // limit, so one more is refused.
  const pcm = Buffer.alloc(64_000).toString("base64");
  const chunk = { id: "d1", seq: 1_000_000, pcm };
  expect(DictationAudio.safeParse(chunk).success).toBe(true);
  expect(DictationAudio.safeParse({ ...chunk, pcm: `${pcm}A` }).success).toBe(false);
  expect(DictationAudio.safeParse({ ...chunk, seq: 1_000_001 }).success).toBe(false);
});
