// biome-ignore-all lint/suspicious/noTemplateCurlyInString: the references look like that.
import { expect, test } from "vitest";
import { AS_WRITTEN, interpolate, secretRefs } from "./interpolate.ts";

/**
 * The value itself holds a reference, so the first row below shows that what was filled in is not
 * searched again.
 */
const secret = async (id: string) => (id === "my.key-1" ? "s3cret ${HOST}" : undefined);
const environment: Record<string, string> = { HOST: "example.org", EMPTY: "" };
const env = (name: string) => environment[name];

// A missing name is listed once even if it stands there twice, and a default, even a blank one,
// keeps it off the list. Text that only resembles a reference stays as it is.
test.each([
  ["Bearer ${secret:my.key-1}", "Bearer s3cret ${HOST}", []],
  ["${secret:gone}!", "!", ["secret:gone"]],
  ["${HOST}/${HOST}", "example.org/example.org", []],
  ["${NONE}-${NONE}-${secret:gone}", "--", ["NONE", "secret:gone"]],
  ["${NONE:-a b}${NONE:-}${EMPTY:-default}", "a b", []],
  ["$HOST ${ HOST} ${1ST} ${secret:a b}", "$HOST ${ HOST} ${1ST} ${secret:a b}", []],
])("%s", async (text, value, missing) => {
  expect(await interpolate(text, { secret, env })).toEqual({ value, missing });
});

// The whole reference stays, default included, and does not count as missing.
test("variables can be left for another computer to fill", async () => {
  const text = "${HOST:-x} ${secret:my.key-1}";
  expect(await interpolate(text, { secret: async () => "s", env: () => AS_WRITTEN })).toEqual({
    value: "${HOST:-x} s",
    missing: [],
  });
});

test("names the secrets that a text refers to", () => {
  expect(secretRefs("${secret:a} ${A} ${secret:b}${secret:a}")).toEqual(["a", "b", "a"]);
});
