/*
 * Checks what counts as news when a session goes from one state to the next, and that nothing is
 * told twice. Each case seeds or sends a state, then sends the same later state again and expects
 * silence.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import { expect, test } from "vitest";
import { SessionChanges } from "./session-changes.ts";

type Change = Partial<Pick<SessionSummary, "status">> & { coop?: object };
/**
 * Fills in only the fields that the class reads. The id is fixed, so the states before and after
 * belong to one session.
 */
const session = ({ status = "running", coop }: Change) =>
  ({ id: "s1", status, coop }) as SessionSummary;
/**
 * With `waitingOnYou` present, even as false, the shared-session rule decides about questions
 * instead of the status alone.
 */
const host = { role: "host", waitingOnYou: false };

test.each<[string, Change, Change, string | null]>([
  ["a run that ended", {}, { status: "idle" }, "finished"],
  ["a run that failed at a question", { status: "waiting" }, { status: "error" }, "failed"],
  ["a question", {}, { status: "waiting" }, "input"],
  ["a session that nobody ran", { status: "idle" }, { status: "error" }, null],
  ["somebody else's question", { coop: host }, { status: "waiting", coop: host }, null],
  [
    "a question that became this person's",
    { status: "waiting", coop: host },
    { status: "waiting", coop: { ...host, waitingOnYou: true } },
    "input",
  ],
])("tells of %s", (_, before, after, news) => {
  const changes = new SessionChanges();
  changes.seed([session(before)]);
  expect(changes.changed(session(after)).news).toBe(news);
  // The first call has stored the new state, so the second compares it with itself.
  expect(changes.changed(session(after)).news).toBeNull();
});

test("tells once of each knock, and only the host", () => {
  const changes = new SessionChanges();
  const knocking = [{ id: "k1", name: "Ben" }];
  const knocked = session({ coop: { role: "host", knocking } });
  expect(changes.changed(knocked).knocks).toEqual(knocking);
  expect(changes.changed(knocked).knocks).toEqual([]);
  // A new id makes sure the empty result comes from the role, not from the knock remembered for
  // "s1".
  const guests = { ...session({ coop: { role: "editor", knocking } }), id: "s2" };
  expect(changes.changed(guests).knocks).toEqual([]);
});
