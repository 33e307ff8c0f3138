/*
 * Exercises CoopService on a real database in memory, with the world around it replaced by small
 * functions. The helper `shared` makes a session owned by Ada and starts sharing it; each test
 * then adds guests and moves the clock or the set of disabled accounts by hand. Emitted events
 * gather in an array. Bob counts as the one account that has a session open, and guests from other
 * computers as online.
 */
import { DEFAULT_COOP_SETTINGS } from "@velmora/protocol/coop";
import type { RunEvent } from "@velmora/protocol/domain";
import { expect, onTestFinished, test } from "vitest";
import { SessionRepo } from "../../sessions/session-repo.ts";
import { openDatabase } from "../../store/open-database.ts";
import { CoopService, TYPING_EVERY_MS } from "./coop-service.ts";

const NAMES = new Map(["ada", "bob", "carl"].map((id) => [id, id.toUpperCase()]));

/** Ada's session, which is shared, in a database of its own. */
async function shared() {
  const database = openDatabase(":memory:");
  onTestFinished(() => database.close());
  for (const id of NAMES.keys()) {
    database.run(
      `INSERT INTO users (id, username, name, role, password_hash, created_at, updated_at)
        VALUES (?1, ?1, ?1, 'user', '', 0, 0)`,
      id,
    );
  }
  const sent: [string, RunEvent][] = [];
  // Noon in local time, well away from midnight, where the daily limits start anew.
  const clock = { time: new Date(2026, 5, 1, 12).getTime() };
  const disabled = new Set<string>();
  const coop = new CoopService({
    database,
    account: (userId) => {
      const name = NAMES.get(userId);
      return name === undefined ? null : { name, avatar: null, disabled: disabled.has(userId) };
    },
    emit: (...event) => sent.push(event),
    changed: () => {},
    watchers: () => new Set(["bob"]),
    peerOnline: () => true,
    now: () => clock.time,
  });
  const sessions = new SessionRepo(database);
  const { id } = await sessions.create({ mode: "chat", userId: "ada" });
  coop.start(id);
  const names = () => coop.list(id).map(({ name }) => name);
  // The time doubles as the row’s id, so each call within a test needs a time of its own. Every
  // row is booked to Bob.
  const use = (at: number, costUsd: number | null, sessionId = id) =>
    database.run(
      `INSERT INTO usage_events (id, ts, provider_id, model_id, session_id, input, output,
          cost_usd, participant) VALUES (?, ?, 'p', 'm', ?, 1, 1, ?, 'account:bob')`,
      ...[`${at}`, at, sessionId, costUsd],
    );
  return { coop, database, disabled, sessions, id, sent, clock, names, use };
}

test("a disabled host's sessions are closed, and settings that can't be read allow nothing", async () => {
  const { coop, id, database, disabled } = await shared();
  coop.addAccount(id, "bob", "editor");
  disabled.add("ada");
  // Bob himself isn’t disabled. He loses his place because the host is, and gets it back below
  // without being added again.
  expect(coop.participantOfUser(id, "bob")).toBeNull();
  disabled.clear();
  expect(coop.participantOfUser(id, "bob")).toMatchObject({ role: "editor" });
  // The first text isn’t JSON; the second is, but holds a value that the schema refuses. Both must
  // lead to the closed settings, not to the defaults.
  for (const settings of ["{", '{"guestActions":"all"}']) {
    database.run("UPDATE coop_rooms SET settings = ?", settings);
    expect(coop.settings(id)).toMatchObject({ shareModels: false, guestActions: "ask" });
  }
});

test("whoever comes back is trusted no more, and finds the session as they kept it", async () => {
  const { coop, id, clock, names } = await shared();
  coop.addAccount(id, "bob", "editor");
  // Gives Bob and Carl different joining times, so their order in the list is settled.
  clock.time++;
  coop.addAccount(id, "carl", "editor");
  coop.setTrusted(id, "account:bob", true);
  coop.changeOwnView(id, "bob", { title: "Mine", pinnedAt: 5 });
  coop.changeSettings(id, { navigator: "account:bob", sharedRequestsPerDay: 7 });
  // The answer is the place as it was before the removal, hence still trusted. A second removal
  // finds nobody and gives null.
  expect(coop.remove(id, "account:bob")).toMatchObject({ userId: "bob", trusted: true });
  expect(coop.remove(id, "account:bob")).toBeNull();
  // Removing the navigator also clears that setting, which would otherwise name somebody who has
  // left.
  expect(coop.settings(id).navigator).toBeNull();
  expect([coop.participantOfUser(id, "bob"), coop.ownView(id, "bob")]).toEqual([null, null]);

  clock.time++;
  coop.addAccount(id, "bob", "viewer");
  // Bob now stands behind Carl, because his joining time is that of his return.
  expect(names()).toEqual(["ADA", "CARL", "BOB"]);
  expect(coop.participantOfUser(id, "bob")).toMatchObject({ role: "viewer", trusted: false });
  // His title and pin were hidden while he was away, not deleted.
  expect(coop.ownView(id, "bob")).toMatchObject({ title: "Mine", pinnedAt: 5 });

  coop.end(id);
  expect([names(), coop.isShared(id), coop.joinedBy("bob")]).toEqual([["ADA"], false, []]);
  // Settings are read from open rooms alone, so an ended one shows the defaults. Its row keeps the
  // stored ones, and starting again brings back the 7.
  expect(coop.settings(id)).toEqual(DEFAULT_COOP_SETTINGS);
  coop.start(id);
  expect(coop.settings(id).sharedRequestsPerDay).toBe(7);
});

test("guests follow what a shared session started, but for the host’s side chats", async () => {
  const { coop, sessions, id } = await shared();
  coop.addAccount(id, "bob", "editor");
  const under = async (parentSessionId: string, overrides = {}) =>
    (await sessions.create({ mode: "chat", userId: "ada", parentSessionId, overrides })).id;
  const agent = await under(id);
  const sideChat = await under(id, { sideChat: true });
  const ofSideChat = await under(sideChat);
  const open = (child: string) => coop.family.isOpenChild(id, child);
  // A session isn’t its own child, and an unknown id isn’t one either. What a side chat started is
  // as closed as the side chat.
  expect([id, agent, sideChat, ofSideChat, "gone"].map(open)).toEqual([
    ...[false, true, false, false, false],
  ]);
  const places = [id, agent, sideChat, ofSideChat].map((session) => [
    coop.participantOfUser(session, "ada")?.role,
    coop.participantOfUser(session, "bob")?.role,
  ]);
  // Ada remains host everywhere, while Bob’s place is null in the side chat and below it, which
  // `?.role` turns into undefined.
  expect(places).toEqual([
    ["host", "editor"],
    ["host", "editor"],
    ["host", undefined],
    ["host", undefined],
  ]);
  // Sharing is looked up at the root, whereas a room belongs to the root alone, so the sub-agent
  // is shared without having one.
  expect([coop.isShared(agent), coop.rooms.get(agent)]).toEqual([true, null]);
});

test("what a guest may use of the host’s models starts anew at midnight", async () => {
  const { coop, sessions, id, clock, use } = await shared();
  const reached = () => coop.sharedCapReached(id, "account:bob");
  const agent = await sessions.create({ mode: "chat", userId: "ada", parentSessionId: id });
  coop.changeSettings(id, { sharedRequestsPerDay: 2, sharedSpendPerDayUsd: 1.5 });
  const midnight = new Date(clock.time).setHours(0, 0, 0, 0);
  // One millisecond before midnight: the 9 dollars belong to yesterday and would break the limit
  // of 1.5 if they counted.
  use(midnight - 1, 9);
  // A row without a known cost still counts as a request, the first of two.
  use(midnight, null);
  expect(reached()).toBeNull();
  // What a sub-agent uses counts too.
  use(midnight + 1, 1.5, agent.id);
  // Now both limits are reached, with 2 requests and 1.5 dollars, and the requests are named
  // first. Lifting that limit brings the other to light.
  expect(reached()).toMatch(
    /^You’ve used the 2 requests a day the host shares with each guest\. It/,
  );
  coop.changeSettings(id, { sharedRequestsPerDay: null });
  expect(reached()).toMatch(/^You’ve used the \$1\.50 a day/);
  coop.changeSettings(id, { sharedSpendPerDayUsd: null });
  expect(reached()).toBeNull();
  coop.changeSettings(id, { shareModels: false });
  expect(reached()).toMatch(/^The host doesn’t share their models in this session: choose/);
});

test("typing is told now and then, and presence of shared sessions alone", async () => {
  const { coop, id, sent, clock } = await shared();
  // The calls come at 0, 1,999 and 2,000 ms after the start. The second is swallowed and doesn’t
  // restart the wait, so the third is told.
  for (const pass of [0, TYPING_EVERY_MS - 1, 1]) {
    clock.time += pass;
    coop.typing(id, "account:ada");
  }
  expect(sent).toEqual([
    [id, { type: "typing", participantId: "account:ada" }],
    [id, { type: "typing", participantId: "account:ada" }],
  ]);
  // Emptied in place, since the service’s `emit` goes on pushing to this very array.
  sent.length = 0;
  coop.end(id);
  coop.sendPresence(id);
  // The one event comes from `end` itself; sendPresence finds no open room and stays silent.
  expect(sent).toEqual([[id, { type: "presence", participants: [] }]]);
});

test("nobody answers with another guest’s model", async () => {
  const { coop, id } = await shared();
  const models = "own" as const;
  const peer = { name: "Eve", avatar: null, models, model: null };
  coop.addPeer(id, { ...peer, id: "peer:eve", peerKey: "key" });
  const choose = (...choice: ["host" | "own", string | null]) =>
    coop.setModels(id, "peer:eve", ...choice);
  choose("own", "peer-eve/a/b");
  // The first pair names another guest’s key. The second names Eve’s own model but under the
  // host’s models, where no guest’s model may stand.
  for (const [whose, model] of [
    ["own", "peer-bob/a/b"],
    ["host", "peer-eve/a/b"],
  ] as const) {
    expect(() => choose(whose, model)).toThrow("That model isn’t yours to choose.");
  }
  coop.changeSettings(id, { shareModels: false });
  // Even without naming a model, the host’s can’t be chosen once they are no longer shared.
  expect(() => choose("host", null)).toThrow("The host doesn’t share their models");
});
