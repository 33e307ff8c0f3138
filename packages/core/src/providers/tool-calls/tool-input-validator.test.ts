/*
 * Tests the validators that a cache compiles from tools' schemas: the wording of problems, the
 * reuse of compiled schemas, and the cases where an input passes unchecked. All tests share one
 * cache, which works because it tells schemas apart by object and not by content or `$id`.
 */
import { expect, test } from "vitest";
import { createValidatorCache } from "./tool-input-validator.ts";

const validatorFor = createValidatorCache();
const problemsOf = (inputSchema: Record<string, unknown>, input: unknown) =>
  validatorFor({ inputSchema })?.(input).map(({ path, message }) => `${path} ${message}`);

test("every problem is told with its place, an unexpected property with its name", () => {
  const inputSchema = {
    $schema: "https://json-schema.org/draft/2020-12/schema",
    $id: "https://example.com/tool",
    type: "object",
    properties: { path: { type: "string", format: "nonsense" }, lines: { type: "array" } },
    required: ["path"],
    additionalProperties: false,
    "x-unknown": true,
  };
  expect(problemsOf(inputSchema, { path: "a" })).toEqual([]);
  expect(problemsOf(inputSchema, { lines: 1, i: true })).toEqual([
    " must have required property 'path'",
    ' must NOT have additional properties ("i")',
    "/lines must be array",
  ]);
  // The two tools are different objects, but they hold the same schema object, and that is the
  // key.
  expect(validatorFor({ inputSchema })).toBe(validatorFor({ inputSchema }));
  // Two connectors may name their schemas alike.
  expect(problemsOf({ ...inputSchema, required: [] }, {})).toEqual([]);
});

test("a schema that can't be compiled leaves its inputs unchecked", () => {
  for (const broken of [{ type: "strng" }, { $ref: "#/missing" }, { properties: 5 }]) {
    expect(validatorFor({ inputSchema: broken })).toBeUndefined();
  }
  // `$async` is taken out before compiling, so the problems come back directly and not through a
  // promise.
  expect(problemsOf({ $async: true, type: "object" }, [])).toEqual([" must be object"]);
});

test("a check that would never end leaves the input unchecked", () => {
  // The nested repetition can split a run of letters in exponentially many ways. With 99 of them
  // and a final "!" the match can't succeed in time, so the input passes; "b" fails at once and is
  // reported.
  const name = { type: "string", pattern: "^(a+)+$" };
  const endless = { type: "object", properties: { name } };
  expect(problemsOf(endless, { name: `${"a".repeat(99)}!` })).toEqual([]);
  expect(problemsOf(endless, { name: "b" })).toEqual(['/name must match pattern "^(a+)+$"']);
});
