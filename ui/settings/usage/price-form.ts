/*
 * Converts between a stored price and the text of its form: priceFormOf fills the fields, the
 * schema checks and parses them, and priceOf builds the price to store.
 */
import type { Price } from "@velmora/protocol/settings";
import { z } from "zod";

const hint = "Enter dollars per million tokens, like 3 or 0.25.";
/**
 * Takes 3, 3., 0.25 and .5, but no sign, comma or exponent. Number alone would accept "-1" and
 * "1e2".
 */
const amount = /^(\d+\.?\d*|\.\d+)$/;
const price = z.string().trim().regex(amount, hint).transform(Number);
/**
 * Empty text becomes undefined, where Number would make it 0, and priceOf then leaves the key out.
 */
const cachePrice = z
  .string()
  .trim()
  .refine((text) => text === "" || amount.test(text), hint)
  .transform((text) => (text === "" ? undefined : Number(text)));

export const PRICE_FORM_SCHEMA = z.object({
  model: z.string().min(1, "Choose a model."),
  input: price,
  output: price,
  cacheRead: cachePrice,
  cacheWrite: cachePrice,
});

/**
 * A price of 0 gives "0"; only a missing one gives an empty field.
 */
const typed = (value: number | undefined) => value?.toString() ?? "";

export const priceFormOf = (
  model: string | null,
  price?: Price,
): z.input<typeof PRICE_FORM_SCHEMA> => ({
  model: model ?? "",
  input: typed(price?.input),
  output: typed(price?.output),
  cacheRead: typed(price?.cacheRead),
  cacheWrite: typed(price?.cacheWrite),
});

/** The form knows nothing of the prices for long requests; they stay as they were. */
export function priceOf(form: z.output<typeof PRICE_FORM_SCHEMA>, before?: Price): Price {
  const { input, output, cacheRead, cacheWrite } = form;
  return {
    input,
    output,
    ...(cacheRead !== undefined && { cacheRead }),
    ...(cacheWrite !== undefined && { cacheWrite }),
    ...(before?.longContext && { longContext: before.longContext }),
  };
}
