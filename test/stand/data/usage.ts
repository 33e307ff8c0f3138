/*
 * Inserts usage events for each day, person and kind of use. The counts are computed from these
 * instead of drawn at random, so the same people and `now` give the same rows in the same time
 * zone.
 */
import type { Database } from "@velmora/core/store/database";

const DAY = 24 * 60 * 60_000;

const uses = [
  { model: "gpt-oss-120b", mode: "code", input: 21_000, costUsd: 0.084 },
  { model: "gpt-oss-120b", mode: "chat", input: 3_400, costUsd: 0.021 },
  { model: "qwen3-8b", mode: "chat", input: 5_200, costUsd: null },
] as const;

/** Everybody's requests of the last 90 days: fewer at weekends, more of them lately. */
export function writeUsage(database: Database, people: readonly string[], now = Date.now()): void {
  let count = 0;
  for (let ago = 1; ago < 90; ago++) {
    const day = new Date(now - ago * DAY).getDay();
    const isWeekend = day === 0 || day === 6;
    for (const [nth, person] of people.entries()) {
      for (const use of uses) {
        // At weekends people at odd places make one request and the others none. On weekdays it is
        // 1 to 9: a day ago, the first person with input 21,000 has 1 + 21,007 % 9 = 2.
        const requests = isWeekend ? nth % 2 : 1 + ((ago * 7 + nth * 5 + use.input) % 9);
        for (let n = 0; n < requests; n++) {
          database.run(
            `INSERT INTO usage_events (id, ts, user_id, provider_id, model_id, mode, input, output,
                cache_read, cache_write, reasoning, tokens_per_second, cost_usd)
              VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, 0, 0, ?, ?)`,
            `past-usage-${++count}`,
            now - ago * DAY - n * 60_000,
            ...[person, "local", use.model, use.mode],
            ...[use.input, Math.round(use.input / 6), use.input * 2, 38 + n, use.costUsd],
          );
        }
      }
    }
  }
}
