/*
 * Compares the bytes from `jsonBytes` with plain `JSON.stringify`, for a message that holds one
 * long text twice.
 */
import { expect, test } from "vitest";
import { jsonBytes } from "./json-bytes.ts";

test("long texts are written as they are, wherever they are cut", async () => {
  const long = `x${"😀\\\n".repeat(300_000)}\ud83d`;
  const message = { first: long, list: [1, "short", { long }], last: null };
  // Comparing to a boolean keeps megabytes of text out of a failure's report.
  expect((await jsonBytes(message)).toString() === JSON.stringify(message)).toBe(true);
});
