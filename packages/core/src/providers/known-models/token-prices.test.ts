/*
 * Looks up prices for known and unknown model ids and checks what a given usage costs in US
 * dollars. A null cost means that the lookup itself has to return null; otherwise the price it
 * finds is charged for the row's tokens.
 */
import type { Usage } from "@velmora/protocol/messages";
import type { ProviderType } from "@velmora/protocol/models";
import { expect, test } from "vitest";
import { costOf, listPrice } from "./token-prices.ts";

const M = 1_000_000;
const million = { input: M, output: M };

// The two haiku rows sit on either side of a limit: 60,000 + 40,000 tokens still pay the normal
// rates, and one token more lifts the whole cost from 0.5064 to 2.5320005.
test.each<[ProviderType, string, Usage, number | null]>([
  ["anthropic", "claude-sonnet-4-5", million, 18],
  ["anthropic", "claude-sonnet-4-5-20250929", million, 18],
  ["anthropic", "CLAUDE-SONNET-4.5", million, 18],
  ["anthropic", "claude-sonnet-4-5-2025-09-29", million, null],
  ["anthropic", "claude-haiku-5-5", { input: 60_000, output: M, cacheRead: 40_000 }, 0.5064],
  ["anthropic", "claude-haiku-5-5", { input: 60_001, output: M, cacheRead: 40_000 }, 2.5320005],
  ["openai", "gpt-5.5-pro", { input: 0, output: 0, cacheRead: M }, 60],
  ["openai", "gpt-6-sol", { input: 0, output: 0, cacheWrite: 100_000 }, 0.25],
  ["openai", "gpt-6.3-astra", { input: 200_000, output: 0, cacheWrite: 100_000 }, 5.2],
  ["openai", "gpt-5-mini-2025-08-07", million, 2.25],
  ["openai", "gpt-6.4-sol", million, null],
  ["anthropic", "claude-fable-5-2", { input: 0, output: 0, cacheWrite: M }, 10],
  ["mistral", "mistral-large-latest", million, 2],
  ["mistral", "mistral-small-2603-eu", million, 0.75],
  ["mistral", "zai-glm-5-3-flash-x", million, 0.65],
  ["mistral-vibe", "mistral-large-latest", million, null],
  ["openai", "constructor", million, null],
])("%s %s for %j costs %s", (type, modelId, usage, cost) => {
  const price = listPrice(type, modelId);
  // Nine digits keep that extra token visible. A price that is unexpectedly null reaches the
  // matcher and fails there.
  if (cost === null) expect(price).toBeNull();
  else expect(price && costOf(price, usage)).toBeCloseTo(cost, 9);
});
