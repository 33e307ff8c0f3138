import type { Usage } from "@velmora/protocol/messages";
import { num, rec } from "../../loose-values.ts";

type Loose = Readonly<Record<string, unknown>>;

export function mapUsage(
  usage: Loose,
  cached = num(rec(usage.prompt_tokens_details).cached_tokens) ?? 0,
): Usage {
  const written = num(rec(usage.prompt_tokens_details).cache_write_tokens) ?? 0;
  const reasoning = num(rec(usage.completion_tokens_details).reasoning_tokens);
  return {
    input: Math.max(0, (num(usage.prompt_tokens) ?? 0) - cached - written),
    output: num(usage.completion_tokens) ?? 0,
    ...(cached > 0 && { cacheRead: cached }),
    ...(written > 0 && { cacheWrite: written }),
    ...(reasoning && { reasoning }),
  };
}

/** Adds the speed that llama-server tells, which also counts the tokens when no usage came. */
export function applyTimings(usage: Usage | undefined, timings: Loose): Usage {
  const tokensPerSecond = num(timings.predicted_per_second);
  const durationMs = (num(timings.prompt_ms) ?? 0) + (num(timings.predicted_ms) ?? 0);
  return {
    ...(usage ?? { input: num(timings.prompt_n) ?? 0, output: num(timings.predicted_n) ?? 0 }),
    ...(tokensPerSecond !== undefined && { tokensPerSecond }),
    ...(durationMs > 0 && { durationMs }),
  };
}
