/*
 * Tests when temporary chats are removed: after the grace period, at a phone's fresh launch and at
 * a start of the backend. Each test opens chats through subscribed connections, takes those away,
 * moves a fake clock and looks whether the rows are still there. Real timers return before a test
 * waits for a removal that runs on after its timer has fired.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type TrialServices, trialServices } from "../trial-services.ts";
import { TEMPORARY_GRACE_MS } from "./temporary-chats.ts";

let backend: TrialServices;
let token: string;

beforeEach(async () => {
  backend = await trialServices();
  token = await backend.signUp("ada");
  // Faked only after the backend is up and the sign-up is done. Only the named functions are
  // replaced, so other scheduling goes on as usual.
  vi.useFakeTimers({ toFake: ["setTimeout", "setInterval", "clearTimeout", "Date"] });
});
afterEach(async () => {
  vi.useRealTimers();
  await backend.end();
  expect(backend.errors).toEqual([]);
});

/** A window with a new temporary chat open. */
async function openChat() {
  const window = backend.connect({ token });
  const userId = window.connection.auth?.user.id ?? null;
  const { id } = await backend.services.sessions.create({
    mode: "chat",
    userId,
    temporary: "private",
  });
  window.connection.subscriptions.add(id);
  const isThere = async () => (await backend.services.sessions.getRow(id)) !== undefined;
  return { window, id, isThere };
}

test("a temporary chat is gone a minute after its last window, unless another has opened it", async () => {
  const left = await openChat();
  const taken = await openChat();
  left.window.close();
  taken.window.close();
  const other = backend.connect({ token });
  other.connection.subscriptions.add(taken.id);
  // Stops at 59,999 ms, one short of the grace period, to show that the chat isn't removed early.
  await vi.advanceTimersByTimeAsync(TEMPORARY_GRACE_MS - 1);
  expect(await left.isThere()).toBe(true);
  await vi.advanceTimersByTimeAsync(1);
  vi.useRealTimers();
  await vi.waitFor(async () => expect(await left.isThere()).toBe(false));
  expect(await taken.isThere()).toBe(true);
  expect(other.events).toContainEqual({ name: "sessions.removed", payload: { id: left.id } });
});

test("a phone finds its temporary chats again until its app starts afresh", async () => {
  const { temporaryChats } = backend.services;
  const { window, isThere } = await openChat();
  // Must be set before the close: with a launch, the chats are held for the phone and no removal
  // timer starts.
  window.connection.launch = { key: "ada|phone", id: "first" };
  window.close();
  await vi.advanceTimersByTimeAsync(2 * TEMPORARY_GRACE_MS);
  // The same launch id means the app only reconnected, so the held chats stay; the second id below
  // releases them.
  await temporaryChats.launched({ key: "ada|phone", id: "first" });
  expect(await isThere()).toBe(true);
  vi.useRealTimers();
  await temporaryChats.launched({ key: "ada|phone", id: "second" });
  expect(await isThere()).toBe(false);
});

test("a start waits for the end of old chats, but not for that of a shared one", async () => {
  const { services } = backend;
  const old = await openChat();
  const shared = await openChat();
  // Leaves no connection that has the chats open, as after a restart.
  services.connections.clear();
  services.coop.start(shared.id);
  // This close never settles, so start would hang here if it tried to end the shared chat.
  services.coopHost.close = () => new Promise(() => {});
  // 25 hours ahead puts both chats past the idle limit; only being shared spares one of them.
  await services.temporaryChats.start(Date.now() + 25 * 60 * 60_000);
  expect(await old.isThere()).toBe(false);
  expect(await shared.isThere()).toBe(true);
});

test("a start removes what was left open before it, and keeps what was opened again", async () => {
  const { services } = backend;
  const left = await openChat();
  const reopened = await openChat();
  services.connections.clear();
  // Ten seconds ahead is too little for the idle limit, so start removes neither at once. The
  // sweep after the grace period takes this same time as its bound, so both chats count as older,
  // and only the open subscription saves the reopened one.
  await services.temporaryChats.start(Date.now() + 10_000);
  backend.connect({ token }).connection.subscriptions.add(reopened.id);
  await vi.advanceTimersByTimeAsync(TEMPORARY_GRACE_MS);
  vi.useRealTimers();
  await vi.waitFor(async () => expect(await left.isThere()).toBe(false));
  expect(await reopened.isThere()).toBe(true);
});
