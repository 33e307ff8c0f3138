import { DAY_MS, HOUR_MS } from "../durations.ts";
import type { Database } from "../store/database.ts";

export const WINDOW_DAYS = 30;

export interface FinishedRequest {
  readonly tokens: number;
  /** Null when the model has no known price: it adds nothing towards a limit of cost. */
  readonly costUsd: number | null;
  /** Now when absent. */
  readonly ts?: number | undefined;
}

/** One person's requests of one UTC day. */
export interface DayUsage {
  /** When the day starts. */
  readonly day: number;
  tokens: number;
  cost: number;
  unpriced: number;
}

/** Generated images, videos and sounds have usage rows too; they don't count here. */
const COUNTED = "user_id = ? AND images = 0 AND videos = 0 AND audios = 0";

export const dayStart = (time: number): number => Math.floor(time / DAY_MS) * DAY_MS;

/**
 * What one person used within the last 30 days. It is read from the database once and then kept
 * current, so that asking costs no query.
 */
export class UsageCounter {
  /** Requests that were let through and haven't ended. */
  underWay = 0;
  readonly #days: Map<number, DayUsage>;
  /** When the last hour's requests finished, the oldest first. */
  readonly #recent: number[];

  constructor(database: Database, userId: string, now: number) {
    // The constant stands in the SQL: a bound one is a REAL, and would split each day.
    const days = database.all<DayUsage>(
      `SELECT ts / ${DAY_MS} * ${DAY_MS} AS day,
          sum(input + output + cache_read + cache_write) AS tokens,
          total(cost_usd) AS cost, count(*) - count(cost_usd) AS unpriced
        FROM usage_events WHERE ${COUNTED} AND ts >= ? GROUP BY 1`,
      userId,
      firstDay(now),
    );
    const recent = database.all<{ ts: number }>(
      `SELECT ts FROM usage_events WHERE ${COUNTED} AND ts >= ? ORDER BY ts`,
      userId,
      now - HOUR_MS,
    );
    this.#days = new Map(days.map((usage) => [usage.day, { ...usage }]));
    this.#recent = recent.map(({ ts }) => ts);
  }

  add({ tokens, costUsd, ts }: FinishedRequest, now: number): void {
    const at = ts ?? now;
    const day = dayStart(at);
    const usage = this.#days.get(day) ?? { day, tokens: 0, cost: 0, unpriced: 0 };
    this.#days.set(day, usage);
    usage.tokens += tokens;
    if (costUsd === null) usage.unpriced += 1;
    else usage.cost += costUsd;

    const before = this.#recent.findLastIndex((time) => time <= at);
    this.#recent.splice(before + 1, 0, at);
    this.#forgetOld(now);
  }

  /** The last 30 days with requests, the oldest first. */
  days(now: number): readonly DayUsage[] {
    this.#forgetOld(now);
    return [...this.#days.values()].sort((a, b) => a.day - b.day);
  }

  recent(now: number): readonly number[] {
    this.#forgetOld(now);
    return this.#recent;
  }

  #forgetOld(now: number): void {
    for (const day of this.#days.keys()) {
      if (day < firstDay(now)) this.#days.delete(day);
    }
    const kept = this.#recent.findIndex((time) => time > now - HOUR_MS);
    this.#recent.splice(0, kept === -1 ? this.#recent.length : kept);
  }
}

const firstDay = (now: number) => dayStart(now) - (WINDOW_DAYS - 1) * DAY_MS;
