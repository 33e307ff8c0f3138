/*
 * Checks the way from a stored price to form text and back, and which texts the schema turns down.
 */
import { expect, test } from "vitest";
import { PRICE_FORM_SCHEMA, priceFormOf, priceOf } from "./price-form.ts";

test("an edited price keeps what the form doesn't show", () => {
  const before = {
    ...{ input: 3, output: 15, cacheRead: 0.3 },
    longContext: { above: 200_000, input: 6, output: 22.5 },
  };
  // " .5 " must come out as 0.5, and the emptied cache price must neither stay 0.3 nor become 0.
  const form = { ...priceFormOf("local/large", before), output: " .5 ", cacheRead: "" };
  expect(priceOf(PRICE_FORM_SCHEMA.parse(form), before)).toEqual({
    ...{ input: 3, output: 0.5 },
    longContext: before.longContext,
  });
});

test.each(["0,5", "1e2", "-1", "."])("%s is no price", (text) => {
  // Output stays valid, so only the two fields with the bad text may report an issue.
  const form = { ...priceFormOf("local/large"), input: text, output: "1", cacheRead: text };
  const { error } = PRICE_FORM_SCHEMA.safeParse(form);
  expect(error?.issues.map(({ path }) => path[0])).toEqual(["input", "cacheRead"]);
});
