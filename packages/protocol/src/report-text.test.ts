/*
 * Pins which complaint a title or description gets first, with texts on both sides of the limits.
 */
import { expect, test } from "vitest";
import { reportTextProblem } from "./report-text.ts";

/**
 * Ends in a letter, because a space at the cut would be trimmed and leave the text shorter than
 * `length`.
 */
const words = (length: number) =>
  "many kinds of words, "
    .repeat(1000)
    .slice(0, length - 1)
    .concat("x");

// "Crash aaaAAA" has six equal letters in a row when case is ignored, "Crash aaaaa" five. "Error
// 404 500" has one word, since numbers don't count, and "abab abab" has two different letters.
test.each([
  ["   ", "Give it a title."],
  [words(140), null],
  [words(141), "That's too long: at most 140 characters."],
  ["Crash aaaAAA", "Leave out the repeated characters."],
  ["Crash aaaaa", null],
  ["Broken", "Make the title a few words long."],
  ["Error 404 500", "Make the title a few words long."],
  ["abab abab", "Make the title a few words long."],
  ["App crashes", null],
  ["設定が開けない", null],
])("the title %j: %j", (title, problem) => {
  expect(reportTextProblem("title", title)).toBe(problem);
});

// "it does not work" has 13 letters of the 20 needed; "crash" makes up 5 of 7 words, more than
// half.
test.each([
  ["", "Describe it in a sentence or two."],
  [words(20_001), "That's too long: at most 20,000 characters."],
  ["it does not work", "Say a little more: what happened, and what you expected."],
  [
    "crash Crash crash crash crash on save",
    "Say it in your own words rather than one word repeated.",
  ],
  ["It closes as soon as I open the settings.", null],
])("the description %j: %j", (description, problem) => {
  expect(reportTextProblem("description", description)).toBe(problem);
});
