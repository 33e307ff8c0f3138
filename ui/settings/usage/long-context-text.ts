/*
 * Puts the prices for long requests into one line, used by the price table and the price dialog.
 */
import type { Price } from "@velmora/protocol/settings";
import { formatUsd } from "../../client/format-usd.ts";
import { formatUsageNumber } from "./usage-format.ts";

/** "Over 200K input tokens: $6.00 input, $22.50 output" */
export function longContextText({
  above,
  input,
  output,
  cacheRead,
  cacheWrite,
}: NonNullable<Price["longContext"]>): string {
  const prices = [`${formatUsd(input)} input`, `${formatUsd(output)} output`];
  // Compared with undefined, so a cache price of 0 is still named and only a missing one is left
  // out.
  if (cacheRead !== undefined) prices.push(`${formatUsd(cacheRead)} cache read`);
  if (cacheWrite !== undefined) prices.push(`${formatUsd(cacheWrite)} cache write`);
  return `Over ${formatUsageNumber(above)} input tokens: ${prices.join(", ")}`;
}
