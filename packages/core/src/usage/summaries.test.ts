/*
 * Checks the three readers of usage, by day, by person and by conversation, against rows written
 * straight into a fresh in-memory database. The helpers fill in a plain row, and each test
 * overrides only the columns it is about. The clock is fixed and passed in, and results go through
 * the protocol's schemas, so their shape is checked along with their values.
 */
import { SessionUsage } from "@velmora/protocol/domain";
import { StatsSummary, UsageRow } from "@velmora/protocol/usage";
import { beforeEach, expect, test } from "vitest";
import type { Database, SqlValue } from "../store/database.ts";
import { newId } from "../store/new-id.ts";
import { openDatabase } from "../store/open-database.ts";
import { sessionUsage } from "./session-usage.ts";
import { statsSummary } from "./stats-summary.ts";
import { usageSummary } from "./usage-summary.ts";

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
/**
 * Minutes to add to local time to get UTC, so local midnight is 05:00 UTC.
 */
const newYork = 300;
/** In New York it is still the evening of the 9th. */
const now = Date.UTC(2026, 2, 10, 3);

let database: Database;

beforeEach(() => {
  database = openDatabase(":memory:");
  // Two people, so that a test can show that one's rows stay out of the other's figures.
  for (const id of ["ada", "bob"]) {
    const account = { id, username: id, role: "user", password_hash: "", updated_at: 1 };
    insert("users", { ...account, created_at: 1 });
  }
});

/**
 * Names go into the SQL as text and values are bound. Keys and values of an object come in the
 * same order, which keeps each value with its column.
 */
function insert(table: string, row: Record<string, SqlValue>): void {
  const columns = Object.keys(row);
  const places = columns.map(() => "?").join(", ");
  const sql = `INSERT INTO ${table} (${columns.join(", ")}) VALUES (${places})`;
  database.run(sql, ...Object.values(row));
}

/**
 * Counts as 17 tokens unless overridden: 10 + 5 + 2. Without a mode it is reported as chat.
 */
const used = (ts: number, row: Record<string, SqlValue> = {}) =>
  insert("usage_events", {
    id: newId(),
    ts,
    user_id: "ada",
    provider_id: "p",
    model_id: "m",
    input: 10,
    output: 5,
    cache_read: 2,
    ...row,
  });
/**
 * Created at 1, no later than any request in these tests, since a conversation's usage leaves out
 * requests older than the conversation.
 */
const session = (id: string, row: Record<string, SqlValue> = {}) =>
  insert("sessions", { id, mode: "chat", user_id: "ada", created_at: 1, updated_at: 1, ...row });
const said = (session_id: string, created_at: number, row: Record<string, SqlValue> = {}) =>
  insert("messages", { id: newId(), session_id, role: "user", parts: "[]", created_at, ...row });

test("usage is told by the caller's own days, and by model and mode", async () => {
  const usage = async (days: number, userId: string | null = "ada") =>
    UsageRow.array().parse(
      await usageSummary(database, { userId, days, timezoneOffset: newYork, now }),
    );
  // The local 9th starts here. The row one millisecond earlier belongs to the 8th, the row at this
  // very time to the 9th.
  const midnight = Date.UTC(2026, 2, 9, 5);
  used(midnight - 1);
  used(midnight, { tokens_per_second: 10 });
  used(now, { tokens_per_second: 30, cost_usd: 0.5 });
  used(now, { mode: "code" });
  used(now, { model_id: "flux", images: 2, cost_usd: 0.25, cost_estimated: 1 });
  // Belongs to nobody, so it shows up only when everyone's usage is asked for.
  used(now, { user_id: null });

  const today = await usage(1);
  expect(today.map(({ day, modelId, mode }) => [day, modelId, mode])).toEqual([
    ["2026-03-09", "flux", "chat"],
    ["2026-03-09", "m", "chat"],
    ["2026-03-09", "m", "code"],
  ]);
  expect(today[0]).toMatchObject({ images: 2, costUsd: 0.25, estimatedUsd: 0.25, unpriced: 0 });
  // The rows at midnight and at now: only one has a price, and the speed is the average of 10 and
  // 30.
  expect(today[1]).toMatchObject({
    requests: 2,
    input: 20,
    cacheRead: 4,
    costUsd: 0.5,
    unpriced: 1,
    estimatedUsd: 0,
    tokensPerSecond: 20,
    timed: 2,
  });
  // A sum without any price stays null, which keeps "unknown" apart from a cost of zero.
  expect(today[2]).toMatchObject({ costUsd: null, unpriced: 1, tokensPerSecond: null, timed: 0 });
  expect((await usage(2))[0]?.day).toBe("2026-03-08");
  // Ada's two chat requests with this model and the one without a user.
  expect((await usage(1, null))[1]?.requests).toBe(3);
});

test("a person's activity is what they said, and what was used for it", () => {
  const stats = (days: number | null, userId = "ada") =>
    StatsSummary.parse(
      statsSummary(database, { userId, mode: "chat", days, timezoneOffset: newYork, now }),
    );
  expect(stats(null)).toEqual({
    sessions: 0,
    messages: 0,
    tokens: 0,
    activeDays: 0,
    peakHour: null,
    favoriteModel: null,
    days: [],
    models: [],
  });

  session("a");
  session("b");
  // Its mode differs from its parent's on purpose: its requests count towards the chat, its
  // messages don't.
  session("agent", { parent_session_id: "a", mode: "code" });
  session("code", { mode: "code" });
  session("other", { user_id: "bob" });
  // Older than the heatmap's 182 days, so only the all-time totals include it.
  said("a", now - 200 * DAY);
  // 15:00 UTC on the 8th, which is 10:00 local time.
  said("a", now - DAY - 12 * HOUR);
  said("a", now);
  said("b", now, { role: "assistant" });
  // 10:00 local time again, on the 9th. Hours 10 and 22 now have two messages each, and the
  // earlier one wins.
  said("b", now - 12 * HOUR);
  said("a", now, { role: "tool" });
  said("a", now, { kind: "context" });
  for (const id of ["agent", "code", "other"]) said(id, now);
  // Within seven days this leaves 17 tokens for "small" and 10 + 100 + 2 = 112 for the sub-agent's
  // "m", 129 together. The "old" request is ten days back, and the one with an image isn't
  // counted.
  used(now, { session_id: "a", model_id: "small" });
  used(now, { session_id: "agent", output: 100 });
  used(now - 10 * DAY, { session_id: "a", output: 1_000, model_id: "old" });
  used(now, { session_id: "a", images: 1 });
  // Another mode, another person, a session that doesn't exist and none at all: no request here
  // counts.
  for (const id of ["code", "other", "gone", null]) used(now, { session_id: id });

  expect(stats(7)).toEqual({
    sessions: 2,
    messages: 4,
    tokens: 129,
    activeDays: 2,
    peakHour: 10,
    favoriteModel: "p/m",
    days: [
      { day: "2026-03-08", sessions: 1, messages: 1 },
      { day: "2026-03-09", sessions: 2, messages: 3 },
    ],
    models: [
      { ref: "p/m", tokens: 112, requests: 1 },
      { ref: "p/small", tokens: 17, requests: 1 },
    ],
  });
  // Over all time "old" leads with 1,012 tokens, while the heatmap stays the same because its
  // period doesn't follow the one asked for.
  expect(stats(null)).toMatchObject({ messages: 5, favoriteModel: "p/old", days: stats(7).days });
});

test("a conversation's usage includes its sub-agents', and its last speed", () => {
  const usage = () => SessionUsage.parse(sessionUsage(database, "a"));
  const nothing = { requests: 0, input: 0, output: 0, cacheRead: 0, cacheWrite: 0 };
  // Asked before the conversation exists: counts and sums are 0, but cost and speed are null.
  expect(usage()).toEqual({ ...nothing, costUsd: null, tokensPerSecond: null });
  session("a");
  session("agent", { parent_session_id: "a" });
  used(1, { session_id: "a", tokens_per_second: 20, cost_usd: 1 });
  used(2, { session_id: "agent", output: 100, duration_ms: 2_000 });
  // Neither this request nor the next gives a speed: one has no output, the other no duration. The
  // last usable one is the sub-agent's, 100 tokens in 2,000 ms, so 50 per second.
  used(3, { session_id: "a", output: 0, duration_ms: 10 });
  used(4, { session_id: "a", duration_ms: 0 });
  // Belongs to another conversation, so neither its speed nor its tokens may appear.
  used(5, { session_id: "b", tokens_per_second: 1 });
  expect(usage()).toMatchObject({ requests: 4, input: 40, costUsd: 1, tokensPerSecond: 50 });
});
