/*
 * Drives UsageLimits with a clock and settings that the tests change as they go. One helper stores
 * usage rows in the database, another records requests with the limits directly. The order of the
 * two matters: a person's rows are read when their counter is first needed, and after that only
 * recorded requests change it. The last test checks the wording of waiting times.
 */
import type { LimitsSettings, UserLimits } from "@velmora/protocol/limits";
import { beforeEach, expect, test } from "vitest";
import type { Database } from "../store/database.ts";
import { newId } from "../store/new-id.ts";
import { openDatabase } from "../store/open-database.ts";
import { describeReset } from "./describe-reset.ts";
import { UsageLimits } from "./usage-limits.ts";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
/**
 * Days are counted in UTC here, so daily limits start over at this time.
 */
const midnight = Date.UTC(2026, 2, 10);

let database: Database;
let now: number;
let system: LimitsSettings;
let own: UserLimits | null;
let limits: UsageLimits;

beforeEach(() => {
  database = openDatabase(":memory:");
  database.exec(`INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
    VALUES ('ada', 'ada', 'user', '', 1, 1), ('bob', 'bob', 'user', '', 1, 1)`);
  // 19:00 UTC, which puts the daily reset five hours ahead.
  now = midnight + 19 * HOUR;
  system = {};
  own = null;
  // A new instance for each test, so no totals, places or warnings carry over.
  limits = start();
});

const start = (admins?: () => string[]) =>
  new UsageLimits({
    database,
    // Read anew on each call, so assigning to the variables takes effect without a new instance.
    settings: () => ({ limits: system }),
    person: () => own,
    now: () => now,
    ...(admins ? { admins } : {}),
  });

/** A usage row as a request leaves it: 10 tokens, two of them read and written in the cache. */
const store = (ts: number, row: { cost?: number; images?: number; user?: string } = {}) =>
  database.run(
    `INSERT INTO usage_events (id, ts, user_id, provider_id, model_id, input, output, cache_read,
        cache_write, reasoning, cost_usd, images) VALUES (?, ?, ?, 'p', 'm', 5, 3, 1, 1, 2, ?, ?)`,
    newId(),
    ts,
    row.user ?? "ada",
    row.cost ?? null,
    row.images ?? 0,
  );
/**
 * Records without storing a row. Even 0 tokens make one request towards the hourly limit, and a
 * null cost makes it an unpriced one.
 */
const use = (tokens: number, ts = now, costUsd: number | null = null) =>
  limits.record("ada", { tokens, costUsd, ts });
const rows = async () => (await limits.status("ada")).rows;
/**
 * A request that is let in never gives its place back here, so each null result leaves one more
 * under way for the rest of the test.
 */
const refusal = async () => {
  const admission = await limits.admit("ada");
  return "hit" in admission ? admission : null;
};

test("totals are read from the stored requests, and kept current from then on", async () => {
  system = { tokensPerDay: 100, tokensPer30Days: 100, costUsdPer30Days: 5, requestsPerHour: 9 };
  // The first moment of the 30 days, today being the last of them. The next row is a millisecond
  // too early and doesn't count.
  store(midnight - 29 * DAY);
  store(midnight - 29 * DAY - 1);
  store(midnight - 1, { cost: 0.5 });
  store(midnight);
  store(now - HOUR / 2, { cost: 1.5 });
  store(now, { images: 1 });
  store(now, { user: "bob" });
  // This first call for Ada reads the stored rows and then adds its 7 tokens. The row stored after
  // it goes unseen. Today has 10 + 10 + 7 = 27 tokens, the 30 days 47.
  limits.record("ada", { tokens: 7, costUsd: 1 });
  store(now);
  expect(await limits.status("ada")).toMatchObject({
    exempt: false,
    unpriced: 2,
    rows: [
      { key: "tokensPerDay", used: 27, resetsAt: midnight + DAY },
      { key: "tokensPer30Days", used: 47, resetsAt: null },
      { key: "costUsdPer30Days", used: 3 },
      { key: "requestsPerHour", used: 2 },
    ],
  });
  // The oldest day drops out, taking 10 of the 47 tokens with it. It had no price, so the cost
  // stays at 3.
  now += DAY;
  expect((await rows()).map(({ used }) => used)).toEqual([0, 37, 3, 0]);
});

test("requests under way take their place at once, and give it back once", async () => {
  system = { requestsPerHour: 3 };
  // Two of three places are taken, and the older request leaves the hour in five minutes, which is
  // when the refusal below says a place comes free.
  use(1, now - 50 * MINUTE);
  use(1, now - 55 * MINUTE);
  // Both calls wait for the limits first, but finding a free place and taking it happen without a
  // wait between them, so only one gets the last place.
  const [first, second] = await Promise.all([limits.admit("ada"), limits.admit("ada")]);
  if (!("release" in first) || !("hit" in second)) throw new Error("Both or none were let in.");
  expect(second.hit).toEqual({
    key: "requestsPerHour",
    used: 3,
    max: 3,
    resetsAt: now + 5 * MINUTE,
  });
  // Asking takes no place, yet meets the same limit while the first request is under way.
  expect(await limits.check("ada")).toEqual(second.error);
  first.release();
  // The second release must do nothing, or the count of requests under way would fall below zero.
  first.release();
  expect(await limits.check("ada")).toBeNull();
  expect((await rows())[0]?.used).toBe(2);

  now += HOUR;
  // The recorded requests have left the hour, so these three fill it by being under way.
  for (let count = 0; count < 3; count++) expect(await refusal()).toBeNull();
  const busy = await refusal();
  // Nobody knows when a running request ends, so there is no time to give.
  expect(busy?.hit.resetsAt).toBeNull();
  expect(busy?.error.message).toContain("through again when your running requests finish.");
});

test("the limit that lifts last refuses, and says what, when and whom to ask", async () => {
  system = { tokensPerDay: 200_000, requestsPerHour: 1 };
  // Reaches both limits. The hourly one lifts at 20:00, the daily one at midnight, so the daily
  // one is named.
  use(200_000);
  expect((await refusal())?.error).toEqual({
    code: "limit_reached",
    message:
      "You’ve reached your limit of 200,000 tokens (tokens per day). It lets requests through again at 00:00 UTC (in about 5 hours). Ask an admin if you need more before then.",
    retryable: false,
  });

  // The new instance starts from the database, where nothing was stored, so the 200,000 tokens
  // from before are gone. Of four admins the message names three.
  limits = start(() => ["Ada", "Eve", "Bob", "Zoe"]);
  system = { ...system, costUsdPer30Days: 3 };
  // The costs add up to 4.5. Dropping the oldest leaves 3.5, still over 3; only when the second
  // leaves, 30 days after its own day, is there room: midnight + 20 days.
  use(1, now - 20 * DAY, 1);
  use(200_000, now - 10 * DAY, 2.5);
  use(200_000, now, 1);
  const hit = await refusal();
  expect(hit?.hit).toMatchObject({ used: 4.5, resetsAt: midnight + 20 * DAY });
  expect(hit?.error.message).toBe(
    "You’ve reached your limit of $3.00 (cost per 30 days). It lets requests through again on Mar 30 at 00:00 UTC (in about 19 days). Only requests to models with a price count toward a cost limit. Ask an admin (Ada, Eve, Bob) if you need more before then.",
  );
});

test("a person's own limits replace the system's", async () => {
  system = { tokensPerDay: 10, requestsPerHour: 5 };
  use(10);
  // Null lifts the system's daily limit, 8 takes the place of 5, and the 30-day limit is added.
  own = { tokensPerDay: null, requestsPerHour: 8, tokensPer30Days: 50 };
  expect(await rows()).toMatchObject([
    { key: "tokensPer30Days", overridden: true },
    { key: "requestsPerHour", max: 8, overridden: true },
  ]);
  // Being exempt removes the limits, not the counting: the unpriced request is still reported.
  own = { exempt: true };
  expect(await limits.status("ada")).toEqual({ exempt: true, rows: [], unpriced: 1 });
  expect(await refusal()).toBeNull();
  own = null;
  expect((await rows())[0]).not.toHaveProperty("overridden");
  expect((await refusal())?.hit.key).toBe("tokensPerDay");
  // Without an account there is nothing to hold against a limit.
  expect(await limits.admit(null)).toHaveProperty("release");
});

test("a warning comes once a day, or once until usage was seen lower", async () => {
  system = { tokensPerDay: 100, requestsPerHour: 5 };
  const warned = async () => (await limits.warnings("ada")).map(({ message }) => message);
  // One percent short of a warning; the next two tokens bring it to 81%.
  use(79);
  expect(await warned()).toEqual([]);
  use(2);
  const message =
    "You’ve used 81% of your limit of 100 tokens (tokens per day). It resets at 00:00 UTC (in about 5 hours).";
  expect(await warned()).toEqual([message]);
  expect(await warned()).toEqual([]);
  // Four requests of five. The token limit is still near, but was already told today, so only the
  // hourly one warns.
  use(0);
  use(0);
  expect(await warned()).toEqual([
    "You’ve used 80% of your limit of 5 requests (requests per hour).",
  ]);
  // Both limits are now reached, and from there the refusal speaks instead of a warning.
  use(19);
  expect(await warned()).toEqual([]);

  // A new day allows a new warning for tokens. The hourly limit is at 80% again too, but stays
  // quiet because no call saw it lower in between.
  now += DAY;
  for (let count = 0; count < 4; count++) use(20);
  // Nobody saw the hour in which the requests were few.
  expect(await warned()).toEqual([expect.stringContaining("80% of your limit of 100 tokens")]);
  now += HOUR;
  // This call sees an empty hour and forgets the earlier warning, so the next four requests can
  // bring it back.
  await warned();
  for (let count = 0; count < 4; count++) use(0);
  expect(await warned()).toEqual([expect.stringContaining("requests per hour")]);
});

// Waits count from 19:00 on March 10. Ten seconds become a whole minute, 89 minutes aren't turned
// into hours, a later date is named, and a day and a half rounds to two days.
test.each([
  [10_000, "at 19:00 UTC (in 1 minute)"],
  [89 * MINUTE, "at 20:29 UTC (in 89 minutes)"],
  [DAY, "on Mar 11 at 19:00 UTC (in about 24 hours)"],
  [36 * HOUR, "on Mar 12 at 07:00 UTC (in about 2 days)"],
])("a wait of %d ms ends %s", (wait, text) => {
  expect(describeReset(now + wait, now)).toBe(text);
});
