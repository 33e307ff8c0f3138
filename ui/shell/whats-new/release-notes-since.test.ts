/*
 * Checks which versions' news is picked for a last seen and a running version, against a small
 * list of its own instead of the real notes.
 */
import { expect, test } from "vitest";
import { releaseNotesSince } from "./release-notes-since.ts";

/**
 * Newest first, like the real list. 1.10.0 is there because as plain text it would sort below
 * 1.9.1.
 */
const all = ["1.10.0", "1.9.1", "1.9.0", "1.8.0"].map((version) => ({
  version,
  intro: "",
  highlights: [],
  also: [],
}));

test.each([
  ["1.8.0", "1.10.0", ["1.10.0", "1.9.1", "1.9.0"]],
  ["1.8.0", "1.9.1", ["1.9.1", "1.9.0"]],
  [null, "1.9.1", ["1.9.1"]],
  ["1.10.0", "1.9.1", ["1.9.1"]],
  ["1.8.0", "1.11.0-beta.1", []],
])("after %s, version %s tells of %j", (seen, current, told) => {
  expect(releaseNotesSince(seen, current, all).map(({ version }) => version)).toEqual(told);
});
