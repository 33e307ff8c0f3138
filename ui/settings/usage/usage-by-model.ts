/*
 * Folds usage rows into one entry per model, separately for texts, images, videos and sounds. Each
 * exported function filters the rows of its kind, hands byModel a starting entry and a way to add
 * a row, and sorts the result with the most used first. byModel does the grouping and sums the
 * cost, so the adders leave the cost alone.
 */
import { modelRef } from "@velmora/protocol/models";
import type { UsageRow } from "@velmora/protocol/usage";
import { hasMedia, usageTokens } from "../../client/usage-totals.ts";

export interface ModelKey {
  readonly ref: string;
  readonly providerId: string;
  readonly modelId: string;
}

interface Spent {
  /** Null as long as nothing had a price. */
  cost: number | null;
}

export interface ModelUsage extends ModelKey, Spent {
  requests: number;
  tokens: number;
  /**
   * Requests that had no price. They count in requests and tokens, but add nothing to the cost.
   */
  unpriced: number;
  /** The average over the requests that reported a speed. */
  tokensPerSecond: number | null;
  /**
   * How many requests the average speed rests on, kept as the weight for merging the next row.
   */
  timed: number;
}

interface MediaSpent extends ModelKey, Spent {
  /** The share of the cost that comes from a price list. */
  estimated: number;
}

export interface ImageUsage extends MediaSpent {
  images: number;
}
export interface VideoUsage extends MediaSpent {
  videos: number;
  seconds: number;
}
export interface SoundUsage extends MediaSpent {
  sounds: number;
  seconds: number;
  chars: number;
}

export function usageByModel(rows: readonly UsageRow[]): ModelUsage[] {
  const models = byModel(
    rows.filter((row) => !hasMedia(row)),
    (key): ModelUsage => ({
      ...key,
      ...{ cost: null, requests: 0, tokens: 0, unpriced: 0, tokensPerSecond: null, timed: 0 },
    }),
    (model, row) => {
      model.requests += row.requests;
      model.tokens += usageTokens(row);
      model.unpriced += row.unpriced;
      // The counters above come first, so a row without a speed still counts there and just leaves
      // the average as it was.
      if (row.tokensPerSecond === null) return;
      // Turns the average back into a sum, which has to happen before timed grows. With 30
      // tokens/s over 1 request and then 60 over 3, this gives (30 + 180) / 4 = 52.5. A row with a
      // speed needs a timed above zero.
      const before = (model.tokensPerSecond ?? 0) * model.timed;
      model.timed += row.timed;
      model.tokensPerSecond = (before + row.tokensPerSecond * row.timed) / model.timed;
    },
  );
  return models.sort((a, b) => b.tokens - a.tokens);
}

export function imageUsageByModel(rows: readonly UsageRow[]): ImageUsage[] {
  const models = byModel(
    rows.filter(({ images }) => images),
    (key): ImageUsage => ({ ...key, cost: null, estimated: 0, images: 0 }),
    (model, row) => {
      model.estimated += row.estimatedUsd ?? 0;
      model.images += row.images ?? 0;
    },
  );
  return models.sort((a, b) => b.images - a.images);
}

export function videoUsageByModel(rows: readonly UsageRow[]): VideoUsage[] {
  const models = byModel(
    rows.filter(({ videos }) => videos),
    (key): VideoUsage => ({ ...key, cost: null, estimated: 0, videos: 0, seconds: 0 }),
    (model, row) => {
      model.estimated += row.estimatedUsd ?? 0;
      model.videos += row.videos ?? 0;
      model.seconds += row.videoSeconds ?? 0;
    },
  );
  return models.sort((a, b) => b.videos - a.videos);
}

export function soundUsageByModel(rows: readonly UsageRow[]): SoundUsage[] {
  const models = byModel(
    rows.filter(({ audios }) => audios),
    (key): SoundUsage => ({ ...key, cost: null, estimated: 0, sounds: 0, seconds: 0, chars: 0 }),
    (model, row) => {
      model.estimated += row.estimatedUsd ?? 0;
      model.sounds += row.audios ?? 0;
      model.seconds += row.audioSeconds ?? 0;
      model.chars += row.audioChars ?? 0;
    },
  );
  return models.sort((a, b) => b.sounds - a.sounds);
}

/**
 * Groups by the ref of provider and model, so the same model id at two providers gives two
 * entries. Entries come back in the order in which their models first appear, and that order
 * settles ties in the callers' sorts.
 */
function byModel<Usage extends Spent>(
  rows: readonly UsageRow[],
  start: (key: ModelKey) => Usage,
  add: (usage: Usage, row: UsageRow) => void,
): Usage[] {
  const models = new Map<string, Usage>();
  for (const row of rows) {
    const { providerId, modelId } = row;
    const ref = modelRef(providerId, modelId);
    const usage = models.get(ref) ?? start({ ref, providerId, modelId });
    models.set(ref, usage);
    // A null cost is skipped rather than taken as 0: the sum stays null until a row has a price,
    // while a price of 0 makes it 0.
    if (row.costUsd !== null) usage.cost = (usage.cost ?? 0) + row.costUsd;
    add(usage, row);
  }
  return [...models.values()];
}
