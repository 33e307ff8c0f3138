/*
 * Gives the function that books each model request. It works out the cost from the settings as
 * they are at that moment, adds tokens and cost to the person's running totals, and then stores
 * the row. If either of the last two steps fails, the error is logged and the caller goes on.
 */
import type { Usage } from "@velmora/protocol/messages";
import type { ModelInfo } from "@velmora/protocol/models";
import type { SettingsSchema } from "@velmora/protocol/settings";
import type { UsageEntry } from "../../agent/ports.ts";
import { costOf, listPrice } from "../../providers/known-models/token-prices.ts";
import { newId } from "../../store/new-id.ts";
import type { Services } from "../services.ts";

export function usageRecorder(services: Services): (entry: UsageEntry) => void {
  return (entry) => {
    const { usageLimits, settings, platform } = services;
    const { usage, userId } = entry;
    const costUsd = costIn(settings.effective, entry.model, usage);
    // All four kinds of tokens weigh the same in the total, and missing cache counts are 0.
    // Reasoning tokens are stored below but not added here.
    const { input, output, cacheRead = 0, cacheWrite = 0 } = usage;
    try {
      // Before the row is stored: totals that are first read after it would count the request twice.
      usageLimits.record(userId, { tokens: input + output + cacheRead + cacheWrite, costUsd });
      insert(services, entry, costUsd);
    } catch (error) {
      platform.logger.error("recording usage failed", error);
    }
  };
}

/** An admin's price goes before the published one; null when there is neither. */
function costIn(settings: SettingsSchema, model: ModelInfo, usage: Usage): number | null {
  // Needed for its type, by which published prices are looked up. Without the provider, only an
  // admin's price can apply.
  const provider = settings.providers.find(({ id }) => id === model.providerId);
  const price =
    settings.pricing[model.ref] ?? (provider && listPrice(provider.type, model.modelId));
  // Null keeps an unknown price apart from a request that cost 0.
  return price ? costOf(price, usage) : null;
}

/**
 * Missing token counts are stored as 0, but a missing duration or speed stays null, because a 0
 * there would pass for a measurement.
 */
function insert(
  { database }: Services,
  { model, sessionId, userId, mode, usage, participant = null }: UsageEntry,
  costUsd: number | null,
): void {
  database.run(
    `INSERT INTO usage_events (id, ts, user_id, provider_id, model_id, session_id, mode, input,
        output, cache_read, cache_write, reasoning, duration_ms, tokens_per_second, cost_usd,
        participant)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    newId(),
    Date.now(),
    userId,
    model.providerId,
    model.modelId,
    sessionId,
    mode,
    usage.input,
    usage.output,
    usage.cacheRead ?? 0,
    usage.cacheWrite ?? 0,
    usage.reasoning ?? 0,
    usage.durationMs ?? null,
    usage.tokensPerSecond ?? null,
    costUsd,
    participant,
  );
}
