import { LIMIT_INFO, type LimitKey } from "@velmora/protocol/limits";

const suffixes = { "": 1, k: 1000, m: 1_000_000 };

/** "500k", "1,200" or "$0.50" as a number; null for what is no amount. */
export function parseLimitAmount(key: LimitKey, text: string): number | null {
  const typed = withoutGrouping(text).toLowerCase();
  const isCost = LIMIT_INFO[key].unit === "usd";
  const pattern = isCost ? /^\$?(\d+\.?\d*|\.\d+)()$/ : /^(\d+\.?\d*|\.\d+)([km]?)$/;
  const [, digits = "", suffix = ""] = pattern.exec(typed) ?? [];
  const amount = Number(digits) * suffixes[suffix as keyof typeof suffixes];
  if (isCost) return amount > 0 ? amount : null;
  const whole = Math.round(amount);
  return whole >= 1 && whole <= Number.MAX_SAFE_INTEGER ? whole : null;
}

/** Commas only part thousands: "0,50" is half a dollar to many people, and fifty to nobody. */
function withoutGrouping(text: string): string {
  const typed = text.replace(/[\s_]/g, "");
  return /^\$?[1-9]\d{0,2}(,\d{3})+(?!\d)/.test(typed) ? typed.replaceAll(",", "") : typed;
}
