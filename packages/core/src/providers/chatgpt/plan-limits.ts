import type { ChatGptLimit, ChatGptStatus } from "@velmora/protocol/rpc/contract/providers";
import { num, rec, str } from "../../loose-values.ts";

export type ChatGptLimits = NonNullable<ChatGptStatus["limits"]>;

/** How much of the plan is used, from the service's answer to that question. */
export function usageWindows(
  answer: unknown,
  now: number,
): { readonly limits?: ChatGptLimits; readonly plan?: string } {
  const { rate_limit, plan_type } = rec(answer);
  const { primary_window, secondary_window } = rec(rate_limit);
  const limits = limitsOf(windowOf(primary_window, now), windowOf(secondary_window, now));
  const plan = str(plan_type);
  return { ...(limits && { limits }), ...(plan && { plan }) };
}

/** The same from a model's reply, which tells it in its headers. */
export function observedWindows(headers: Headers, now: number): ChatGptLimits | undefined {
  const window = (name: string): ChatGptLimit | undefined => {
    const told = (field: string) => numeric(headers.get(`x-codex-${name}-${field}`));
    const usedPercent = told("used-percent");
    if (usedPercent === undefined) return undefined;
    const resetAfter = told("reset-after-seconds");
    const resetAt = told("reset-at");
    const resetsAfter = resetAfter === undefined ? null : now + resetAfter * 1000;
    return {
      usedPercent,
      windowMinutes: told("window-minutes") ?? null,
      resetsAt: resetAt ? resetAt * 1000 : resetsAfter,
    };
  };
  return limitsOf(window("primary"), window("secondary"));
}

/** Times below this are seconds: as milliseconds they would lie in 1973. */
const FIRST_MILLISECONDS = 100_000_000_000;

function windowOf(window: unknown, now: number): ChatGptLimit | undefined {
  const told = rec(window);
  const usedPercent = numeric(told.used_percent);
  if (usedPercent === undefined) return undefined;
  const seconds = numeric(told.limit_window_seconds) ?? 0;
  const at = numeric(told.reset_at) ?? 0;
  const after = numeric(told.reset_after_seconds);
  const resetsAfter = after === undefined ? null : now + after * 1000;
  return {
    usedPercent,
    windowMinutes: seconds > 0 ? Math.round(seconds / 60) : null,
    resetsAt: at > 0 ? at * (at < FIRST_MILLISECONDS ? 1000 : 1) : resetsAfter,
  };
}

function limitsOf(
  primary: ChatGptLimit | undefined,
  secondary: ChatGptLimit | undefined,
): ChatGptLimits | undefined {
  if (!primary && !secondary) return undefined;
  return { ...(primary && { primary }), ...(secondary && { secondary }) };
}

/** Numbers also come as texts. */
function numeric(value: unknown): number | undefined {
  return typeof value === "string" && value.trim() ? num(Number(value)) : num(value);
}
