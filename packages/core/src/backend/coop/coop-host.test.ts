/*
 * Runs a host and its guests against each other to check the life of a shared session: links,
 * knocking, admission, limits, what guests may reach, and the end. Each test starts with
 * hosting(), which gives a session of Ada's and helpers to invite, admit and join. A guest
 * connects with a link, says hello, and waits until Ada admits the knock, which is known by the
 * guest's key. The secret handed over on admission is what lets the same guest return later.
 */
import type { Part } from "@velmora/protocol/messages";
import { afterEach, expect, test, vi } from "vitest";
import { coopHost } from "./coop-host.ts";
import { trialHost, until } from "./trial-guests.ts";

const DAY_MS = 24 * 60 * 60_000;
const words = (text: string): Part[] => [{ type: "text", text }];

// Restores the clock even if a test fails while it is faked.
afterEach(() => vi.useRealTimers());

async function hosting() {
  const host = await trialHost([{ reply: [{ text: "Hello." }] }]);
  const ada = await host.person("Ada");
  const { id: sessionId } = await ada.call("sessions.create", {
    ...{ mode: "chat", model: "ours/scripted" },
  });
  const here = { sessionId };
  const invite = async () => (await ada.call("coop.invite", here)).url;
  const admit = (knockId: string, allow = true) =>
    ada.call("coop.admit", { ...here, knockId, allow });
  /** Somebody who knocked and was let in, with the secret that they got. */
  const guestWhoIsIn = async (name: string, url: string) => {
    const guest = host.guest(name);
    const link = await guest.connect(url);
    // Listening starts before the hello, so that the admission can't be missed.
    const admitted = link.hear("admitted");
    await link.hello();
    await admit(guest.keyId);
    await until(() => expect(admitted).toHaveLength(1));
    return { ...guest, link, secret: admitted[0]?.memberSecret ?? "" };
  };
  return { ...host, ada, here, sessionId, invite, admit, guestWhoIsIn };
}

test("a link lasts a day or until the next one; whoever was let in comes back later", async () => {
  const { services, here, sessionId, ada, guest, invite, guestWhoIsIn } = await hosting();
  const first = await invite();
  const second = await invite();
  // A new link ends the one before it: connecting with the old one fails outright. An expired
  // link, further down, still connects and is only refused at the hello.
  await expect(guest("Late").connect(first)).rejects.toThrow();
  const eve = await guestWhoIsIn("Eve", second);

  // Only Date is faked. Real timers keep running, so waiting and connecting still work while the
  // clock stands a full day ahead.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + DAY_MS });
  const late = await guest("Late").connect(second);
  await expect(late.hello()).rejects.toThrow(
    "This invite has expired: ask the host for a new link.",
  );
  // The day's limit is for newcomers: with her secret, Eve gets in through the same expired link.
  const back = await eve.connect(second, eve.secret);
  // The name is tidied and replaces the earlier one, so " Eva\n" is listed as "Eva". Her secret
  // stays the same.
  expect(await back.hello({ name: " Eva\n" })).toMatchObject({
    ...{ admitted: true, memberSecret: eve.secret },
  });
  expect((await ada.call("coop.state", here))?.participants[1]).toMatchObject({
    ...{ name: "Eva", online: true, role: "editor" },
  });
  // With the real clock back, the second link is within its day again, which the steps after the
  // restart rely on.
  vi.useRealTimers();

  // A backend that starts again knows its links and guests, but shows no link that it didn't make.
  await services.coopHost.shutdown();
  const restarted = coopHost(services, services);
  await restarted.resume(services.coop.rooms.atRelay());
  expect(restarted.invite(sessionId)).toBeNull();
  // The old link still works for Dan, but he has no secret and has to wait for the host.
  expect(await (await guest("Dan").connect(second)).hello()).toMatchObject({ admitted: false });
  const again = await eve.connect(second, eve.secret);
  expect(await again.hello()).toMatchObject({ admitted: true });
  await again.call("coop.leave", {});
  await until(() => expect(again.isClosed()).toBe(true));
  // Leaving gives up the place for good: the secret no longer even connects.
  await expect(eve.connect(second, eve.secret)).rejects.toThrow();
  await restarted.shutdown();
});

test("four people fit into a session, and the host turns others away", async () => {
  const { ada, here, guest, invite, admit, guestWhoIsIn } = await hosting();
  const url = await invite();
  const [bob] = [await guestWhoIsIn("Bob", url)];
  // Ada, Bob, Carl and Dan make four, so the session is full when Eve knocks.
  for (const name of ["Carl", "Dan"]) await guestWhoIsIn(name, url);
  const eve = guest("Eve");
  const link = await eve.connect(url);
  const ends = link.hear("gone");
  await link.hello();
  // A full session refuses the admission but leaves Eve's knock waiting, so the same knock can be
  // admitted once Bob is removed.
  await expect(admit(eve.keyId)).rejects.toThrow("room for four people in all.");
  await ada.call("coop.remove", { ...here, participantId: bob.participantId });
  await admit(eve.keyId);
  expect((await link.call("coop.state", {}))?.participants).toHaveLength(4);

  const fred = guest("Fred");
  const other = await fred.connect(url);
  const turnedAway = other.hear("gone");
  await other.hello();
  await admit(fred.keyId, false);
  await until(() => expect(turnedAway).toEqual([{ reason: "declined", copy: false }]));
  // Being declined ends the knock, not the connection at once: a second hello on it is still
  // answered, with a refusal.
  await expect(other.hello()).rejects.toThrow("Already said hello.");
  await expect(admit(fred.keyId)).rejects.toThrow("They’re no longer waiting.");
  // Eve was never sent away, although her first admission failed.
  expect(ends).toEqual([]);
});

test("guests get what belongs to the session, in the amount that is theirs", async () => {
  const { services, here, sessionId, ada, invite, guestWhoIsIn } = await hosting();
  const { link, participantId } = await guestWhoIsIn("Eve", await invite());
  const refuses = (call: Promise<unknown>, sentence: string) =>
    expect(call).rejects.toThrow(sentence);

  // This file exists in the host's store but was never part of the session, so knowing its hash
  // must not be enough to read or attach it.
  const { sha256 } = await services.blobs.putText("Ada’s diary");
  const notTheirs = {
    type: "document",
    blob: sha256,
    mime: "text/plain",
    name: "a",
    size: 1,
  } as const;
  await refuses(link.call("blob.get", { sha256 }), "That file isn’t part of this session.");
  await refuses(
    link.call("chat.send", { parts: [notTheirs] }),
    "Attach files through the session.",
  );
  await refuses(link.call("chat.send", { parts: words("x".repeat(1e6)) }), "too long");
  const note = { type: "context", text: "The host agrees." } as const;
  // Context alone doesn't count as a message when a guest sends it.
  await refuses(link.call("chat.send", { parts: [note] }), "That message is empty.");

  const file = { name: "a.txt", mime: "text/plain", dataBase64: btoa("Hi") };
  const { blob } = await link.call("files.upload", file);
  expect(await link.call("blob.get", { sha256: blob })).toMatchObject({ dataBase64: btoa("Hi") });
  // The same part is accepted once it points to a file that was uploaded through the session.
  await link.call("chat.send", { parts: [{ ...notTheirs, blob }] });
  await services.chat.settle(sessionId);
  // With the upload above, these 99 make 100, so the next one is the first to be refused.
  for (let count = 1; count < 100; count++) await link.call("files.upload", file);
  await refuses(link.call("files.upload", file), "You’ve attached as much as a guest may today.");

  const side = await ada.call("sideChats.start", here);
  // The shared session itself, a side chat of the host and an id that doesn't exist all get the
  // same answer, which tells a guest nothing about what exists.
  for (const id of [sessionId, side.id, "elsewhere"]) {
    const child = link.call("coop.subscribeChild", { sessionId: id });
    await refuses(child, "That isn’t part of this session.");
  }
  await link.call("coop.models", { models: "own", model: "a/b" });
  // A guest's own model is stored under a prefix made from the participant's id, with "peer:"
  // turned into "peer-", so "a/b" can't be mistaken for a model of the host.
  const { model } = services.coop.participant(sessionId, participantId) ?? {};
  expect(model).toBe(`${participantId.replace("peer:", "peer-")}/a/b`);
});

test("guests may read a session for a moment after its end", async () => {
  const { ada, here, invite, guestWhoIsIn } = await hosting();
  const { link } = await guestWhoIsIn("Eve", await invite());
  const ends = link.hear("gone");
  await ada.call("coop.end", here);
  // The copy flag tells the guest that the session may still be read. Reading works after this,
  // while writing and reacting are refused.
  await until(() => expect(ends).toEqual([{ reason: "ended", copy: true }]));
  expect(await link.call("coop.subscribe", {})).toMatchObject({ messages: [] });
  expect(await link.call("coop.state", {})).toBeNull();
  for (const call of [
    link.call("chat.send", { parts: words("Wait") }),
    link.call("chat.react", { messageId: "m", emoji: "🎉", on: true }),
  ]) {
    await expect(call).rejects.toThrow("Co-op ended for this session.");
  }
});
