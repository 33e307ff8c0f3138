/*
 * Runs the contract's input schemas directly, so no host or connection is needed. Both tests pair
 * accepted input with input that a length, an alphabet or a minimum count rules out.
 */
import { expect, test } from "vitest";
import { CoopContract } from "./coop-contract.ts";

const hello = { name: "Ann", avatar: null, models: "host", model: null, version: "1.0.0" };
const picture = "data:image/png;base64,iVBORw0KGgo=";
const { procedures } = CoopContract;

test("a guest's picture is a small image of a safe kind", () => {
  const input = procedures["coop.hello"].input;
  expect(input.parse({ ...hello, avatar: picture })).toStrictEqual({ ...hello, avatar: picture });
  expect(input.parse(hello)).toStrictEqual(hello);
  // SVG isn't among the listed types, a letter may not follow the padding, and `$` without the `m`
  // flag doesn't match before a final newline. The last value fits the pattern but is one
  // character over 90,000.
  for (const avatar of [
    "data:image/svg+xml;base64,PHN2Zz4=",
    `${picture}x`,
    `${picture}\n`,
    "https://example.com/a.png",
    picture.padEnd(90_001, "="),
  ]) {
    expect(input.safeParse({ ...hello, avatar }).success, avatar.slice(0, 40)).toBe(false);
  }
});

test("what a guest may not send is refused before the host acts", () => {
  const file = { name: "a.txt", mime: "text/plain", dataBase64: "" };
  const part = { type: "text", text: "Hello" };
  expect(procedures["chat.send"].input.safeParse({ parts: [part] }).success).toBe(true);
  expect(procedures["chat.send"].input.safeParse({ parts: [] }).success).toBe(false);
  expect(procedures["blob.get"].input.safeParse({ sha256: "a".repeat(64) }).success).toBe(true);
  expect(procedures["blob.get"].input.safeParse({ sha256: "A".repeat(64) }).success).toBe(false);
  expect(procedures["files.upload"].input.safeParse(file).success).toBe(true);
  // One character over the limit, so its length alone refuses it.
  const large = { ...file, dataBase64: "A".repeat(46_000_001) };
  expect(procedures["files.upload"].input.safeParse(large).success).toBe(false);
});
