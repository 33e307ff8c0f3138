import type { MessageError } from "@velmora/protocol/messages";
import type { PlanUsage } from "@velmora/protocol/models";
import { PROVIDERS_FIX } from "../providers/provider-errors.ts";

/**
 * What a failed reply tells people.
 * @param kind the program's own word for the error; may be empty
 * @param plan how much of the plan is used, as far as known
 */
export function failureOf(
  kind: string,
  message: string,
  plan: PlanUsage | null,
  now: number,
): MessageError {
  const told = message.trim();
  const says = (pattern: RegExp) => pattern.test(told);
  if (kind === "authentication_failed" || says(/\/login|not logged in|invalid api key/i)) {
    return {
      code: "provider_auth",
      message: "Claude is not signed in. Sign in under Settings › Providers.",
      fix: PROVIDERS_FIX,
      retryable: false,
    };
  }
  if (kind === "rate_limit" || says(/usage limit|rate limit|limit reached/i)) {
    const wait = (plan?.resetsAt ?? 0) - now;
    return {
      code: "provider_quota",
      message: told || "Your Claude plan's usage limit is reached.",
      retryable: false,
      ...(wait > 0 && { retryAfterMs: wait }),
    };
  }
  if (kind === "billing_error") return { code: "provider_quota", message: told, retryable: false };
  const tooLong = says(/too long/i);
  if (kind === "invalid_request" || says(/prompt is too long/i)) {
    const code = tooLong ? "context_overflow" : "provider_error";
    return { code, message: told, retryable: false };
  }
  return { code: "provider_error", message: told, retryable: true };
}
