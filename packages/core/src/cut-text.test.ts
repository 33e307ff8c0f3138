/*
 * Covers the cuts at limits that fall between the two code units of an emoji, and the way headTail
 * splits its limit and counts what it leaves out.
 */
import { expect, test } from "vitest";
import { cutText, cutToEnd, headTail } from "./cut-text.ts";

test("no cut leaves half a character", () => {
  const smile = "😀";
  // The emoji takes two code units, so a limit of 3 falls inside it.
  expect(cutText(`ab${smile}`, 3)).toBe("ab");
  expect(cutText(`ab${smile}`, 4)).toBe(`ab${smile}`);
  expect(cutToEnd(`${smile}ab`, 3)).toBe("ab");
  expect(cutToEnd("ab", 0)).toBe("");

  const note = (missing: number) => `[${missing}]`;
  for (let limit = 0; limit < 40; limit++) {
    expect(headTail(smile.repeat(20), limit, note).isWellFormed()).toBe(true);
  }
  // Both cuts fall into an emoji, and both halves count as missing.
  expect(headTail(`${smile.repeat(5)}z`, 5, note)).toBe(`${smile}\n[8]\nz`);
});

test("a long text keeps its first 60 and last 40 percent", () => {
  const text = "a".repeat(5000) + "b".repeat(5000);
  const cut = headTail(text, 1000, (missing) => `[${missing}]`);
  // 600 and 400 of 10,000 characters stay, so the note gets 9,000.
  expect(cut).toBe(`${"a".repeat(600)}\n[9000]\n${"b".repeat(400)}`);
  expect(headTail(text, 10_000, () => "")).toBe(text);
});
