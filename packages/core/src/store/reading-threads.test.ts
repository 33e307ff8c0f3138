/*
 * Runs session searches against a real database file and checks two things at once: that they find
 * a session created just before, and that the event loop keeps turning meanwhile. The timer's
 * count is the measure for the second.
 */
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { SessionRepo } from "../sessions/session-repo.ts";
import { trialFolder } from "../trial-folder.ts";
import { openDatabase } from "./open-database.ts";

test("a search reads what was written last, and leaves the backend's own thread alone", async () => {
  const database = openDatabase(join(trialFolder(), "velmora.db"));
  onTestFinished(() => database.close());
  const sessions = new SessionRepo(database);
  const { id } = await sessions.create({ mode: "chat", title: "Lighthouse" });
  let turns = 0;
  // Each callback needs the event loop to be free. A search that ran on this thread would hold the
  // count back until it was done.
  const timer = setInterval(() => turns++, 0);
  onTestFinished(() => clearInterval(timer));
  // A query of 120,000 characters, meant to take long enough for the timer to fire; it matches
  // nothing.
  expect(await sessions.searchSessionIds("light ".repeat(20_000))).toEqual([]);
  // "HOUSE" has to match inside "Lighthouse", so these cover upper and lower case as well as a
  // match in the middle of a word.
  const searches = ["lighthouse", "HOUSE"].map((query) => sessions.list({ query, limit: 9 }));
  for (const found of await Promise.all(searches)) expect(found).toMatchObject([{ id }]);
  expect(turns).toBeGreaterThan(5);
});
