/*
 * Cuts JSON at awkward points, such as within an escape, and expects the text read so far, or null
 * before it began.
 */
import { expect, test } from "vitest";
import { readPartialJsonString } from "./read-partial-json-string.ts";

test.each([
  ['{"title":"x","plan" : "a\\nb', "a\nb"],
  ['{"plan":"caf\\u00', "caf"],
  ['{"plan":"end\\', "end"],
  ['{"plan":"a \\"b\\" c\\\\", "z":"y"}', 'a "b" c\\'],
  ['{"plan":""}', ""],
  ['{"pla', null],
  ["", null],
])("%j holds a plan so far", (json, plan) => {
  expect(readPartialJsonString(json, "plan")).toBe(plan);
});

test("a text that streams in is read at every point", () => {
  const plan = 'Über "x" \\u00fc \\\\ \n\t€';
  const json = JSON.stringify({ plan });
  // `{"plan":"` has nine characters, so the value has just begun at the first cut. The "?" turns a
  // null into a failure.
  for (let end = 9; end <= json.length; end++)
    expect(plan.startsWith(readPartialJsonString(json.slice(0, end), "plan") ?? "?")).toBe(true);
});
