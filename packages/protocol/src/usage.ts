import { z } from "zod";

/** A web request to a provider, with whatever looks like a credential taken out. */
export const InspectedRequest = z.object({
  id: z.string(),
  at: z.number(),
  method: z.string(),
  url: z.string(),
  requestHeaders: z.record(z.string(), z.string()),
  /** Null for no body, or one that isn't text. */
  requestBytes: z.number().nullable(),
  /** Null as long as no answer came. */
  status: z.number().nullable(),
  /** Until the answer's headers arrived, or until it failed. */
  ms: z.number().nullable(),
  error: z.string().nullable(),
  /** The start of an answer that was no success. */
  errorBody: z.string().nullable(),
});
export type InspectedRequest = z.infer<typeof InspectedRequest>;

/** The requests of one day, provider, model and mode. */
export const UsageRow = z.object({
  /** The caller's own calendar day, `YYYY-MM-DD`. */
  day: z.string(),
  providerId: z.string(),
  modelId: z.string(),
  mode: z.string(),
  requests: z.number(),
  input: z.number(),
  output: z.number(),
  cacheRead: z.number(),
  cacheWrite: z.number(),
  reasoning: z.number(),
  /** Of the requests that had a price; null when none had. */
  costUsd: z.number().nullable(),
  unpriced: z.number(),
  images: z.number().optional(),
  videos: z.number().optional(),
  videoSeconds: z.number().optional(),
  audios: z.number().optional(),
  audioSeconds: z.number().optional(),
  audioChars: z.number().optional(),
  /** The share of `costUsd` that comes from list prices instead of from the service. */
  estimatedUsd: z.number().optional(),
  tokensPerSecond: z.number().nullable(),
  /** How many requests reported a speed. */
  timed: z.number(),
});
export type UsageRow = z.infer<typeof UsageRow>;

/** One person's statistics in one mode over a period. */
export const StatsSummary = z.object({
  sessions: z.number(),
  messages: z.number(),
  tokens: z.number(),
  activeDays: z.number(),
  /** The hour of the day, 0 to 23, with the most messages. */
  peakHour: z.number().nullable(),
  favoriteModel: z.string().nullable(),
  /** The days with messages within the last 26 weeks, whatever the period. */
  days: z.array(z.object({ day: z.string(), sessions: z.number(), messages: z.number() })),
  models: z.array(z.object({ ref: z.string(), tokens: z.number(), requests: z.number() })),
});
export type StatsSummary = z.infer<typeof StatsSummary>;
