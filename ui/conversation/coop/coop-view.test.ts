/*
 * Checks how the facts about a session turn into the view a conversation works with, along with
 * the short co-op texts and the splitting of navigator notes from a message. The shared fixture is
 * a guest's state: Ben, an editor, looks at a session that Ada hosts. Each case spreads its own
 * changes over that state or over the defaults in `view`, so it names only the facts that matter
 * to it.
 */
import type { CoopState, Participant } from "@velmora/protocol/coop";
import { DEFAULT_COOP_SETTINGS } from "@velmora/protocol/coop";
import { expect, test } from "vitest";
import { trialSnapshot } from "../trial-messages.ts";
import { countdownText, expiryText, sharedUseText } from "./coop-texts.ts";
import { type CoopFacts, coopView, SOLO_COOP_CONTEXT } from "./coop-view.ts";
import { navigatorNotes } from "./navigator-notes.ts";

const person = (id: string, role: Participant["role"], name = id): Participant => ({
  id: `account:${id}`,
  kind: "account",
  name,
  avatar: null,
  role,
  models: "host",
  model: null,
  trusted: false,
  online: true,
  joinedAt: 0,
});
const [ada, ben] = [person("ada", "host", "Ada"), person("ben", "editor", "Ben")];
const state: CoopState = {
  sessionId: "s1",
  me: ben.id,
  role: "editor",
  participants: [ada, ben],
  settings: DEFAULT_COOP_SETTINGS,
  invite: null,
  knocking: [],
  via: "relay",
  hostAway: true,
  ended: false,
  sharedUse: { requests: 1, spentUsd: 0.5 },
};
const { session } = trialSnapshot();
const view = (facts: Partial<CoopFacts>) =>
  coopView({ session, state: null, remembered: new Map(), ...facts }, () => {});

// `toBe` asks for the very same object, so an unshared session has to yield the constant itself
// and not an equal copy.
test("a session is shared for its guests to the end, for its host while co-op lasts", () => {
  expect(view({})).toBe(SOLO_COOP_CONTEXT);
  expect(view({ session: { ...session, temporary: "private" }, state })).toBe(SOLO_COOP_CONTEXT);
  expect(view({ state: { ...state, role: "host", ended: true } })).toBe(SOLO_COOP_CONTEXT);
  expect(view({ state: { ...state, ended: true } })).toMatchObject({ shared: true, ended: true });
  // No state has arrived in this case; the id alone makes the session a mirror, and that gives the
  // role of editor.
  expect(view({ session: { ...session, id: "coop_x" } })).toMatchObject({ role: "editor" });
});

test("people keep their names after they left, and who was removed isn't waiting for the host", () => {
  const guest = view({ state });
  expect(guest).toMatchObject({ hostAway: true, hostName: "Ada", hostId: ada.id });
  expect(guest.person()).toMatchObject({ name: "Ada", left: false });
  // Ben is `me` but not in the presence list, so he counts as removed: `ended` turns true although
  // the state says false, and the state's `hostAway: true` no longer shows.
  expect(view({ state, present: [ada] })).toMatchObject({ ended: true, hostAway: false });

  const remembered = new Map([["account:cy", person("cy", "editor", "Cy")]]);
  const later = view({ state, remembered });
  // Cy is in neither list and is found only in `remembered`; Dan is in none of the three and gets
  // the general name.
  expect(later.person("account:cy")).toMatchObject({ name: "Cy", left: true });
  expect(later.person("account:dan").name).toBe("Someone who left");
});

test("short texts", () => {
  expect(sharedUseText(state)).toBe("1 of 50 today · $0.50 of $2.00");
  // The clock stands at 0, so 0.5 is an expiry 30 seconds ahead. Minutes round down, 59.9 giving
  // 59, whereas 90 minutes read as 2 h.
  const minutes = (count: number) => expiryText(count * 60_000, 0);
  expect([90, 60, 59.9, 0.5, 0].map(minutes)).toEqual([
    "Expires in 2 h",
    "Expires in 1 h",
    "Expires in 59 min",
    "Expires in under a minute",
    "Expired",
  ]);
  expect(countdownText(125_000, 0)).toBe("2:05");
  expect(navigatorNotes('Edited.\n<navigator name="Ben">\nMind the tests.\n</navigator>')).toEqual({
    notes: [{ name: "Ben", text: "Mind the tests." }],
    rest: "Edited.",
  });
});
