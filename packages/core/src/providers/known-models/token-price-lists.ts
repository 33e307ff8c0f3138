/*
 * Holds the token prices of three hosted APIs as plain tables, with a second table that leads
 * Mistral's moving names to priced ids. Entries are written out in full or, for the newer OpenAI
 * models, built from three base prices while the module loads. The tables do no lookups
 * themselves; a price that is left out of an entry is simply absent, not zero.
 */
import type { Price } from "@velmora/protocol/settings";

/** The published prices of a hosted API by model id. */
type PriceList = Readonly<Record<string, Price>>;

/**
 * A cache write costs 1.25 times the input in each entry, such as 6.25 for 5. Cache reads follow
 * no single factor: a tenth of the input for "claude-opus-5", a twentieth for "claude-opus-5-6"
 * and a fortieth for "claude-fable-5-2". So they have to be entered one by one. Only
 * "claude-haiku-5-5" has prices for long prompts, five times its normal ones.
 */
export const ANTHROPIC_PRICES: PriceList = {
  "claude-fable-5-2": { input: 8, output: 40, cacheRead: 0.2, cacheWrite: 10 },
  "claude-fable-5-1": { input: 10, output: 50, cacheRead: 0.25, cacheWrite: 12.5 },
  "claude-fable-5": { input: 10, output: 50, cacheRead: 1, cacheWrite: 12.5 },
  "claude-mythos-5-1": { input: 10, output: 50, cacheRead: 0.25, cacheWrite: 12.5 },
  "claude-mythos-5": { input: 10, output: 50, cacheRead: 1, cacheWrite: 12.5 },
  "claude-opus-5-6": { input: 4, output: 20, cacheRead: 0.2, cacheWrite: 5 },
  "claude-opus-5-5": { input: 4, output: 20, cacheRead: 0.2, cacheWrite: 5 },
  "claude-opus-5": { input: 5, output: 25, cacheRead: 0.5, cacheWrite: 6.25 },
  "claude-opus-4-8": { input: 5, output: 25, cacheRead: 0.5, cacheWrite: 6.25 },
  "claude-opus-4-7": { input: 5, output: 25, cacheRead: 0.5, cacheWrite: 6.25 },
  "claude-opus-4-6": { input: 5, output: 25, cacheRead: 0.5, cacheWrite: 6.25 },
  "claude-opus-4-5": { input: 5, output: 25, cacheRead: 0.5, cacheWrite: 6.25 },
  "claude-opus-4-1": { input: 15, output: 75, cacheRead: 1.5, cacheWrite: 18.75 },
  "claude-opus-4": { input: 15, output: 75, cacheRead: 1.5, cacheWrite: 18.75 },
  "claude-sonnet-5-6": { input: 2, output: 10, cacheRead: 0.1, cacheWrite: 2.5 },
  "claude-sonnet-5-5": { input: 2, output: 10, cacheRead: 0.1, cacheWrite: 2.5 },
  "claude-sonnet-5": { input: 2, output: 10, cacheRead: 0.2, cacheWrite: 2.5 },
  "claude-sonnet-4-6": { input: 3, output: 15, cacheRead: 0.3, cacheWrite: 3.75 },
  "claude-sonnet-4-5": { input: 3, output: 15, cacheRead: 0.3, cacheWrite: 3.75 },
  "claude-sonnet-4": { input: 3, output: 15, cacheRead: 0.3, cacheWrite: 3.75 },
  "claude-haiku-5-5": {
    input: 0.1,
    output: 0.5,
    cacheRead: 0.01,
    cacheWrite: 0.125,
    longContext: { above: 100_000, input: 0.5, output: 2.5, cacheRead: 0.05, cacheWrite: 0.625 },
  },
  "claude-haiku-4-5": { input: 1, output: 5, cacheRead: 0.1, cacheWrite: 1.25 },
  "claude-3-5-haiku": { input: 0.8, output: 4, cacheRead: 0.08, cacheWrite: 1 },
};

/**
 * The entries written out have no price for cache writes, and the pro models none for cache reads
 * either. Where they have long-context prices, these follow the same factors as the helper's:
 * twice the input and 1.5 times the output, such as 10 and 45 for "gpt-5.5". A model that charges
 * for cache writes belongs with the helper's calls.
 */
export const OPENAI_PRICES: PriceList = {
  "gpt-6.3-astra": withCacheWrites(8, 40, 0.4),
  "gpt-6.2-astra": withCacheWrites(8, 40, 0.4),
  "gpt-6.2-sol": withCacheWrites(2, 10, 0.1),
  "gpt-6.1-sol": withCacheWrites(2, 10, 0.1),
  "gpt-6.1-terra": withCacheWrites(1, 5, 0.05),
  "gpt-6-astra": withCacheWrites(10, 50, 1),
  "gpt-6-sol": withCacheWrites(2, 10, 0.2),
  "gpt-6-luna": withCacheWrites(0.1, 0.5, 0.01),
  "gpt-5.6-sol": withCacheWrites(4, 20, 0.4),
  "gpt-5.6-terra": withCacheWrites(2, 12, 0.2),
  "gpt-5.6-luna": withCacheWrites(0.2, 1.2, 0.02),
  "gpt-5.5": {
    input: 5,
    output: 30,
    cacheRead: 0.5,
    longContext: { above: 272_000, input: 10, output: 45, cacheRead: 1 },
  },
  "gpt-5.5-pro": {
    input: 30,
    output: 180,
    longContext: { above: 272_000, input: 60, output: 270 },
  },
  "gpt-5.4": {
    input: 2.5,
    output: 15,
    cacheRead: 0.25,
    longContext: { above: 272_000, input: 5, output: 22.5, cacheRead: 0.5 },
  },
  "gpt-5.4-pro": {
    input: 30,
    output: 180,
    longContext: { above: 272_000, input: 60, output: 270 },
  },
  "gpt-5.4-mini": { input: 0.75, output: 4.5, cacheRead: 0.075 },
  "gpt-5.4-nano": { input: 0.2, output: 1.25, cacheRead: 0.02 },
  "gpt-5.2": { input: 1.75, output: 14, cacheRead: 0.175 },
  "gpt-5.2-pro": { input: 21, output: 168 },
  "gpt-5.1": { input: 1.25, output: 10, cacheRead: 0.125 },
  "gpt-5": { input: 1.25, output: 10, cacheRead: 0.125 },
  "gpt-5-mini": { input: 0.25, output: 2, cacheRead: 0.025 },
  "gpt-5-nano": { input: 0.05, output: 0.4, cacheRead: 0.005 },
  "gpt-5-pro": { input: 15, output: 120 },
};

/**
 * Includes models of other makers that go by an id in this list. Cache reads are a tenth of the
 * input, except for "zai-glm-5-3-flash" and "deepseek-v4-1-flash", so the factor can't replace the
 * column.
 */
export const MISTRAL_PRICES: PriceList = {
  "mistral-large-4": { input: 0.7, output: 2.1, cacheRead: 0.07 },
  "mistral-medium-3-5": { input: 1.5, output: 7.5, cacheRead: 0.15 },
  "mistral-medium-2604": { input: 1.5, output: 7.5, cacheRead: 0.15 },
  "mistral-small-2603": { input: 0.15, output: 0.6, cacheRead: 0.015 },
  "mistral-large-2512": { input: 0.5, output: 1.5, cacheRead: 0.05 },
  "ministral-14b-2512": { input: 0.2, output: 0.2, cacheRead: 0.02 },
  "ministral-8b-2512": { input: 0.15, output: 0.15, cacheRead: 0.015 },
  "ministral-3b-2512": { input: 0.1, output: 0.1, cacheRead: 0.01 },
  "codestral-2508": { input: 0.3, output: 0.9, cacheRead: 0.03 },
  "zai-glm-5-3": { input: 1.4, output: 4.4, cacheRead: 0.14 },
  "zai-glm-5-3-flash": { input: 0.15, output: 0.5, cacheRead: 0.03 },
  "deepseek-v4-1-flash": { input: 0.3, output: 1.2, cacheRead: 0.007 },
  "voxtral-small-2507": { input: 0.1, output: 0.4, cacheRead: 0.01 },
};

/**
 * Each target is a key of the price list above, and none is itself an alias, so one lookup is
 * enough. Keep both true: when a priced id is renamed or removed, its aliases have to move along.
 * A new model doesn't change what a "latest" name costs until its line here is changed.
 */
export const MISTRAL_ALIASES: Readonly<Record<string, string>> = {
  "mistral-large-latest": "mistral-large-2512",
  "mistral-medium-latest": "mistral-medium-3-5",
  "mistral-medium-3": "mistral-medium-3-5",
  "mistral-small-latest": "mistral-small-2603",
  "ministral-14b-latest": "ministral-14b-2512",
  "ministral-8b-latest": "ministral-8b-2512",
  "ministral-3b-latest": "ministral-3b-2512",
  "codestral-latest": "codestral-2508",
  "zai-glm-5": "zai-glm-5-3",
  "zai-glm-latest": "zai-glm-5-3",
  "voxtral-small-latest": "voxtral-small-2507",
};

/** As OpenAI charges since GPT-5.6: also for what goes into its cache, and more for long prompts. */
function withCacheWrites(input: number, output: number, cacheRead: number): Price {
  // Rounding to six decimals cuts off the tails of floating-point products, so that the prices
  // stay as short as those typed by hand. A price finer than a millionth would be lost.
  const times = (price: number, factor: number) => Number((price * factor).toFixed(6));
  // For 2, 10 and 0.1, a cache write costs 2.5; for long prompts it is 4 for input, 15 for output,
  // 0.2 for cache reads and 5 for cache writes. The 2.5 for long cache writes is the usual 1.25 on
  // top of the doubled input, so the two factors have to change together.
  return {
    input,
    output,
    cacheRead,
    cacheWrite: times(input, 1.25),
    longContext: {
      above: 272_000,
      input: times(input, 2),
      output: times(output, 1.5),
      cacheRead: times(cacheRead, 2),
      cacheWrite: times(input, 2.5),
    },
  };
}
