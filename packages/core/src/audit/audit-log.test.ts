/*
 * Checks the activity log against an in-memory database, from recording through reading and
 * exporting to pruning. The clock and the switch that enables the log are plain variables which
 * the log reads through functions, so a test changes them midway. Recorded events are written in
 * the background, so tests wait for `idle` before they look at the table. Where many rows are
 * needed, `fill` writes them straight into the table instead.
 */
import { AUDIT_EXPORT_MAX, AuditPage } from "@velmora/protocol/audit";
import { beforeEach, expect, test, vi } from "vitest";
import type { Database } from "../store/database.ts";
import { openDatabase } from "../store/open-database.ts";
import type { AuditDraft } from "./audit-draft.ts";
import { AUDIT_MAX_ROWS, AuditLog } from "./audit-log.ts";

const DAY = 86_400_000;
const ada = { actorId: "1", actor: "Ada", ip: "10.0.0.1" };

let database: Database;
let now: number;
let enabled: boolean;
let log: AuditLog;
const onError = vi.fn();

beforeEach(() => {
  database = openDatabase(":memory:");
  // Far enough from zero that going back the longest retention, 365 days, still gives a positive
  // time.
  now = 1_000 * DAY;
  enabled = true;
  onError.mockReset();
  log = new AuditLog(database, { enabled: () => enabled, onError, now: () => now });
});

const draft = (summary: string, more: Partial<AuditDraft> = {}): AuditDraft => ({
  kind: "account.created",
  summary,
  ...more,
});
/**
 * Waits for pending writes and passes the page through the protocol's own schema. The 90 is the
 * retention, which `list` only hands back.
 */
const shown = async (...[filter = {}, page = {}]: Partial<Parameters<AuditLog["list"]>>) => {
  await log.idle();
  return AuditPage.parse(log.list(filter, page, 90));
};
const summaries = async (...args: Parameters<typeof shown>) =>
  (await shown(...args)).events.map(({ summary }) => summary);
/** Fills the table with events one millisecond apart, the newest at `now`. */
const fill = (count: number) =>
  database.run(
    `WITH RECURSIVE n (i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i + 1 < ?)
      INSERT INTO audit_events (id, at, kind, summary) SELECT i, ? - i, 'signin.success', i FROM n`,
    count,
    now,
  );

test("events are stored in order, cut to one line and scrubbed, and only on a server", async () => {
  // Both drafts get the same `at`, so the second, inserted later, is listed first. Its 400
  // characters are cut to 300: 149 times "x ", one "x" and the ellipsis.
  log.record(ada, [
    draft("first\n\tline", { target: "https://ada:pw@host/x", detail: { gone: undefined } }),
    draft("x ".repeat(200), { detail: { key: "sk-abcdefgh1234", days: 7, none: null } }),
  ]);
  // The switch is read when `record` is called, so the two events above are still written although
  // their insert is pending.
  enabled = false;
  log.record(ada, draft("never"));
  const { events } = await shown();
  expect(events).toMatchObject([
    {
      at: now,
      actor: "ada",
      summary: `${"x ".repeat(149)}x…`,
      detail: { key: "[hidden]", days: 7, none: null },
    },
    { at: now, summary: "first line", target: "https://[hidden]@host/x", detail: null },
  ]);
});

test("pages go on where the one before ended, within one moment too", async () => {
  log.record(
    ada,
    ["a", "b", "c", "d"].map((name) => draft(name)),
  );
  // Shows d, c and b, all of one moment, so the cursor needs the order of insertion to go on with
  // a.
  const first = await shown({}, { limit: 3 });
  const cursor = first.next ?? "";
  now += 1;
  log.record(ada, draft("newer"));
  expect(await summaries({}, { cursor, limit: 1 })).toEqual(["a"]);
  expect((await shown({}, { cursor, limit: 1 })).next).toBeNull();
  // A malformed cursor counts as none, and a limit of 0 is raised to 1, so this is the newest
  // event alone.
  expect(await summaries({}, { cursor: "1:2:3", limit: 0 })).toEqual(["newer"]);
  fill(300);
  expect((await shown({}, { limit: 1_000 })).events).toHaveLength(200);
});

test("the log is filtered by kind, person and time", async () => {
  log.record(ada, draft("made"));
  now += 10;
  log.record(ada, draft("changed", { kind: "account.role_changed", target: "Bob" }));
  now += 10;
  log.record({ ...ada, actor: "bob" }, draft("in", { kind: "signin.success" }));
  // A kind without a dot stands for its whole category, an empty one for no filter, and one with
  // other characters finds nothing. A person matches as actor or as target, whatever the case,
  // which is why Ada's change to Bob is found. Both ends of the time range are included.
  for (const [filter, found] of [
    [{ kind: "account" }, ["changed", "made"]],
    [{ kind: "account.created" }, ["made"]],
    [{ kind: "Account" }, []],
    [{ kind: "acc%" }, []],
    [{ kind: "" }, ["in", "changed", "made"]],
    [{ user: " BOB " }, ["in", "changed"]],
    [{ from: now - 10, to: now - 10 }, ["changed"]],
    [{ kind: "account", user: "ada", to: now - 20 }, ["made"]],
  ] as const) {
    expect(await summaries(filter), JSON.stringify(filter)).toEqual(found);
  }
});

test("an export holds the newest events and tells that there were more", () => {
  // One event too many, so the export is full and the oldest is left out. `fill` uses its counter
  // as the summary, which makes "0" the newest.
  fill(AUDIT_EXPORT_MAX + 1);
  const all = log.export({}, 90);
  expect([all.truncated, all.events.length]).toEqual([true, AUDIT_EXPORT_MAX]);
  expect(all.events[0]?.summary).toBe("0");
  expect(log.export({ from: now - 5 }, 90)).toMatchObject({ truncated: false, exportedAt: now });
});

// The days are rounded and kept between 7 and 365.
test.each([
  [3, 7],
  [90.4, 90],
  [1_000, 365],
])("pruning with %d days keeps %d", async (retention, kept) => {
  // One event is a millisecond past the limit and one exactly on it; only the first is deleted.
  // The clock goes back to record each and then returns.
  for (const age of [kept * DAY + 1, kept * DAY]) {
    now -= age;
    log.record(ada, draft(`${age}`));
    now += age;
  }
  await log.idle();
  expect(await log.prune(retention)).toBe(1);
  expect(await summaries()).toEqual([`${kept * DAY}`]);
});

test("pruning deletes the oldest events beyond the cap", async () => {
  // All these events lie within minutes of `now`, so age deletes none and only the cap applies:
  // 500 go in the first round and 100 in the second.
  fill(AUDIT_MAX_ROWS + 600);
  expect(await log.prune(365)).toBe(600);
  expect(database.get("SELECT min(at) AS oldest FROM audit_events")).toEqual({
    oldest: now - AUDIT_MAX_ROWS + 1,
  });
});

test("a log that can't be written fails nobody and complains once a minute", async () => {
  database.exec("ALTER TABLE audit_events RENAME TO away");
  // Ninety writes fail, one a second. Those at 0 and 60 seconds are reported, as the next report
  // would be due at 120.
  for (let second = 0; second < 90; second++) {
    log.record(ada, draft("lost"));
    await log.idle();
    now += 1_000;
  }
  expect(onError.mock.calls.map(([message]) => message)).toEqual([
    "the activity log could not be written",
    "the activity log could not be written",
  ]);
  // The failed writes didn't break the chain, so the log goes on once the table is back; the lost
  // events stay lost.
  database.exec("ALTER TABLE away RENAME TO audit_events");
  log.record(ada, draft("kept"));
  expect(await summaries()).toEqual(["kept"]);
});
