import { expect, test } from "vitest";
import { checkQuery } from "./check-query.ts";

const letters = "aB3dE6gH9j".repeat(4);

test.each([
  [" \n ", "The query is empty."],
  ["x".repeat(401), "The query is too long (401 characters; the limit is 400)."],
  [`why does sk-${letters} fail`, "credential"],
  [`ghp_${letters}`, "credential"],
  [`github_pat_${letters}`, "credential"],
  [`AKIA${"A1".repeat(8)} denied`, "credential"],
  [`xoxb-${letters}`, "credential"],
  [`eyJ${letters}.${letters}.${letters}`, "credential"],
  ["-----BEGIN OPENSSH PRIVATE KEY-----", "credential"],
  ["log in with two  words", "credential"],
])("%j isn't sent", (query, reason) => {
  expect(() => checkQuery(query, ["two\nwords"])).toThrow(reason);
});

test.each(["what is an sk-learn pipeline", "AKIAK the film", "x".repeat(400), "seven77"])(
  "%j may be sent",
  (query) => expect(checkQuery(` ${query}\n`, ["seven77"])).toBe(query),
);
