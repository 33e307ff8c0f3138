/*
 * Finds what a hosted model charges and works out the cost of one reply from it. The id is
 * lowercased and brought to the form of the provider's table; the price found, with its optional
 * long-context rates, is then applied to the token counts.
 */
import type { Usage } from "@velmora/protocol/messages";
import type { ProviderType } from "@velmora/protocol/models";
import type { Price } from "@velmora/protocol/settings";
import { byLongestPrefix } from "./by-longest-prefix.ts";
import {
  ANTHROPIC_PRICES,
  MISTRAL_ALIASES,
  MISTRAL_PRICES,
  OPENAI_PRICES,
} from "./token-price-lists.ts";

/** The published price of a hosted model; null for servers and plans that have none. */
export function listPrice(type: ProviderType, modelId: string): Price | null {
  const id = modelId.toLowerCase();
  const undated = id.replace(/-\d{8}$/, "");
  switch (type) {
    case "anthropic":
      // Dots become dashes: "CLAUDE-SONNET-4.5" is looked up as "claude-sonnet-4-5".
      return exactly(ANTHROPIC_PRICES, undated.replaceAll(".", "-")) ?? null;
    case "openai":
      return exactly(OPENAI_PRICES, id.replace(/-\d{4}-?\d{2}-?\d{2}$/, "")) ?? null;
    case "mistral":
      return byLongestPrefix(MISTRAL_PRICES, exactly(MISTRAL_ALIASES, id) ?? id) ?? null;
    default:
      return null;
  }
}

/** What a reply costs in US dollars, not rounded. */
export function costOf(price: Price, usage: Usage): number {
  const { input, output, cacheRead = 0, cacheWrite = 0 } = usage;
  const { longContext } = price;
  // Cached tokens count toward the limit too; a request exactly at it isn't long yet.
  const isLong = longContext && input + cacheRead + cacheWrite > longContext.above;
  const rates = isLong ? longContext : price;
  // Long rates without a cache rate borrow the normal one, then fall back to their own input rate.
  const readRate = rates.cacheRead ?? price.cacheRead ?? rates.input;
  const writeRate = rates.cacheWrite ?? price.cacheWrite ?? rates.input;
  const perMillion =
    input * rates.input + output * rates.output + cacheRead * readRate + cacheWrite * writeRate;
  return perMillion / 1_000_000;
}

/**
 * Own keys only, or an id such as "constructor" would find something on the prototype.
 */
function exactly<Entry>(table: Readonly<Record<string, Entry>>, id: string): Entry | undefined {
  return Object.hasOwn(table, id) ? table[id] : undefined;
}
