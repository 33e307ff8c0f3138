/*
 * Runs two backends, Ada as the host and Bob as her guest, through weeks of restarts, dropped
 * connections and locked keyrings at a relay that keeps its rooms in a file. `together` builds the
 * scene and hands out its steps: `meet` joins by a fresh link, `talk` proves that the session
 * works from end to end, and `away` stops one party while the clock jumps. One test expects the
 * membership to survive all this, the other expects it to lapse after two weeks and to be mended
 * by a new link.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { quietSideRequests } from "@velmora/testkit/model-server/script";
import { RelayServer } from "@velmora/testkit/relay-server/relay-server";
import { expect, onTestFinished, test, vi } from "vitest";
import { trialComputer } from "../../backend/handlers/trial-computer.ts";
import { systemClock } from "../../clock.ts";
import { trialServer } from "../../providers/trial-server.ts";
import { trialFolder } from "../../trial-folder.ts";

const HOUR_MS = 3_600_000;
/**
 * Tries again on a throw or a rejection, every 20 ms for up to 30 seconds of real time.
 */
const until = <Result>(check: () => Promise<Result>) =>
  vi.waitFor(check, { timeout: 30_000, interval: 20 });

/** Hours pass at once, and whoever tries again every minute does so now. */
function quickTime() {
  // Taken before the spy is set, as the mock would otherwise call itself without end.
  const { now } = Date;
  let ahead = 0;
  vi.spyOn(Date, "now").mockImplementation(() => now() + ahead);
  const { sleep } = systemClock;
  // Only waits of exactly one minute shrink, to 50 ms; others keep their length. The signal is
  // handed on, so a shortened wait can still be cancelled.
  vi.spyOn(systemClock, "sleep").mockImplementation((ms, signal) =>
    sleep(ms === 60_000 ? 50 : ms, signal),
  );
  onTestFinished(() => void vi.restoreAllMocks());
  return (hours: number) => {
    ahead += hours * HOUR_MS;
  };
}

/** Its rooms are in a file, as those of a relay that people run. */
async function lastingRelay() {
  const roomsFile = join(trialFolder(), "rooms.json");
  const limits = { joinsPerMinute: 1000 };
  // Replaced by `comeBack`, so the closing hook, `drop` and `quit` have to read this variable when
  // they run instead of holding the first relay.
  let relay = await RelayServer.start(limits, { roomsFile });
  const { url } = relay;
  onTestFinished(() => relay.close());
  return {
    url,
    /** How many rooms have their hosts in them. */
    hosts: () => JSON.parse(readFileSync(roomsFile, "utf8")).filter(isHosted).length,
    drop: (who: "host" | "guests") => relay.drop(who),
    quit: () => relay.close(),
    comeBack: async () => {
      // The same port keeps `url` valid, which both computers were given at their start, and the
      // same file brings the rooms back.
      relay = await RelayServer.start(limits, { roomsFile, port: Number(new URL(url).port) });
    },
  };
}

const isHosted = ({ endsAt }: { readonly endsAt: number | null }) => endsAt === null;

/** A computer whose keyring may still be locked when it starts. */
async function computer(name: string, relayUrl: string) {
  const keyring = { isLocked: false };
  // Looks at the flag on every call, so a test can unlock the keyring while the computer is
  // already running. Encrypting works even while it is locked.
  const decrypt = async (text: string) => {
    if (keyring.isLocked) throw new Error("The keyring is locked.");
    return text;
  };
  const cipher = { encrypt: async (text: string) => text, decrypt };
  return Object.assign(await trialComputer(name, relayUrl, { cipher }), { keyring });
}

/** Ada shares a conversation, and Bob is in; both at a relay that may restart as well. */
async function together() {
  const pass = quickTime();
  const relay = await lastingRelay();
  const models = await trialServer({
    rules: [...quietSideRequests, { reply: [{ text: "Good morning." }] }],
  });
  const [ada, bob] = [await computer("Ada", relay.url), await computer("Bob", relay.url)];
  const baseUrl = models.url("openai-compatible");
  const provider = { id: "ours", type: "openai-compatible", name: "Ours", baseUrl } as const;
  await ada.call("providers.save", provider);
  const session = { mode: "chat", model: "ours/scripted" } as const;
  const { id: sessionId } = await ada.call("sessions.create", session);

  /** With a new link; answers the id of Bob's entry. */
  const meet = async (): Promise<string> => {
    const { url: invite } = await ada.call("coop.invite", { sessionId });
    const { sessionId: id, waiting } = await bob.call("coop.join", { invite, models: "host" });
    // Ada knows his computer from before.
    if (!waiting) return id;
    // Bob is the only one who knocks here, so the first knock is his.
    const state = await ada.call("coop.state", { sessionId });
    const knockId = state?.knocking[0]?.id ?? "";
    await ada.call("coop.admit", { sessionId, knockId, allow: true });
    return id;
  };
  /** Bob writes as soon as that works, and gets an answer. */
  const talk = async (id: string, text: string) => {
    const parts = [{ type: "text" as const, text }];
    // Sending fails while either side is still finding its way back, so it is repeated until it
    // goes through.
    await until(() => bob.call("chat.send", { sessionId: id, parts }));
    // Waits for the model's answer to be complete; otherwise the last two messages might not yet
    // be the question and its reply.
    await ada.services.chat.settle(sessionId);
    // Read on Ada's side, which shows that Bob's words really reached the host.
    const { messages } = await ada.call("sessions.subscribe", { id: sessionId });
    const said = messages.slice(-2).map((message) => message.parts.at(-1));
    expect(said).toMatchObject([{ text }, { text: "Good morning." }]);
  };
  const away = async (one: typeof ada | typeof relay, hours: number) => {
    await one.quit();
    // Time must not pass before the relay has seen them go.
    if (one === ada) await until(async () => expect(relay.hosts()).toBe(0));
    // The clock jumps while the party is gone, so it starts again into the later time.
    pass(hours);
    await one.comeBack();
  };
  return { pass, relay, ada, bob, sessionId, meet, talk, away };
}

test("a month with restarts, drops and locked keyrings costs nobody their place", async () => {
  const { pass, relay, ada, bob, meet, talk, away } = await together();
  const id = await meet();
  // The keyring is opened only after the start, so the backend has to recover from secrets it
  // couldn't read at first.
  const lockedAtFirst = async (one: typeof ada) => {
    one.keyring.isLocked = true;
    await away(one, 23);
    one.keyring.isLocked = false;
  };
  const incidents = [
    () => away(ada, 23),
    () => away(bob, 72),
    () => away(relay, 20),
    () => lockedAtFirst(ada),
    () => lockedAtFirst(bob),
    async () => relay.drop("host"),
    async () => relay.drop("guests"),
  ];
  const begun = Date.now();
  const days = () => (Date.now() - begun) / 24 / HOUR_MS;
  // One round takes 23 + 72 + 20 + 23 + 23 = 161 hours of absence and 7 × 20 = 140 hours between,
  // about 12.5 days. The loop therefore ends after three rounds, at some 37 days, with each
  // incident met three times.
  while (days() < 30) {
    for (const incident of incidents) {
      await incident();
      // Always the `id` of the first join: a session that could be reached only by joining again
      // would fail here.
      await talk(id, `Day ${Math.round(days())}: good morning!`);
      pass(20);
    }
  }
  // Coming back so often must not have left a second entry in Bob's list.
  expect(await bob.call("sessions.list", {})).toHaveLength(1);
}, 180_000);

test("after a host’s holiday both are told that it takes a new link, which brings the guest back", async () => {
  const { ada, bob, sessionId, meet, talk, away } = await together();
  const id = await meet();
  await talk(id, "Enjoy your holiday!");
  // Bob's own title and pin, set now to see at the end whether they outlast the lost membership.
  await bob.call("sessions.update", { id, title: "With Ada", pinned: true });
  const coopOf = async () => (await bob.call("sessions.list", {}))[0]?.coop;
  await away(ada, 24 * 14);
  await until(async () => expect(await coopOf()).toMatchObject({ needsInvite: true }));
  const parts = [{ type: "text" as const, text: "Are you back?" }];
  await expect(bob.call("chat.send", { sessionId: id, parts })).rejects.toThrow(
    "This session can’t be reached any more. Ask Ada for a new invite link.",
  );
  const isToldSo = async () => (await ada.call("coop.state", { sessionId }))?.guestsNeedInvite;
  // Ada's side learns of it separately, so it is awaited on its own.
  await until(async () => expect(await isToldSo()).toBe(true));

  const next = await meet();
  await talk(next, "There you are.");
  // The flag is gone from the state, not set to false.
  expect(await isToldSo()).toBeUndefined();
  // Exactly one entry: the new link took over the old one with its title and pin instead of adding
  // another beside it.
  expect(await bob.call("sessions.list", {})).toMatchObject([
    { id: next, title: "With Ada", pinnedAt: expect.any(Number) },
  ]);
}, 90_000);
