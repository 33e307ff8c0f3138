import { setTimeout as sleep } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { trialBackend } from "./trial-backend.ts";

test("a new conversation is stored as it will run", async () => {
  const { person, services } = await trialBackend();
  const ada = await person("ada");
  const created = await ada.call("sessions.create", {
    mode: "work",
    effort: "ultracode",
    groupId: "deleted meanwhile",
    connectorsOff: ["mail"],
  });
  expect(created).toMatchObject({
    mode: "chat",
    effort: "max",
    groupId: null,
    connectorsOff: ["mail"],
    thinking: true,
  });
  const code = await ada.call("sessions.create", { mode: "code", effort: "ultracode" });
  expect(code.effort).toBe("ultracode");

  const refused = [
    [{ mode: "work", temporary: true }, "Only a chat can be temporary"],
    [{ mode: "chat", temporary: true, groupId: "g" }, "Only a chat can be temporary"],
    [{ mode: "code", workspaceId: "w" }, "Workspace not found."],
    [{ mode: "code", projectId: "p" }, "Project not found."],
    [{ mode: "code", scratch: {} }, "need the desktop app"],
  ] as const;
  for (const [wanted, message] of refused) {
    await expect(ada.call("sessions.create", wanted)).rejects.toThrow(message);
  }
  expect(await services.sessions.list({ archived: "all", limit: 9 })).toHaveLength(2);
});

test("filing a conversation leaves its place in the list, and naming it moves it up", async () => {
  const { person, services } = await trialBackend();
  const inBrowser = vi.spyOn(services.chat, "browserChanged");
  const ada = await person("ada");
  const first = await ada.call("sessions.create", { mode: "chat", imageModel: "a/b" });
  await sleep(2);
  const second = await ada.call("sessions.create", { mode: "chat" });
  const group = await ada.call("groups.create", { name: "Trips" });
  const update = (change: object) => ada.call("sessions.update", { id: first.id, ...change });
  const listed = async (filter = {}) =>
    (await ada.call("sessions.list", filter)).map(({ id }) => id);

  const filed = await update({ groupId: group.id, unread: true });
  expect(filed).toMatchObject({ groupId: group.id, finishedUnseen: true });
  expect(filed.updatedAt).toBe(first.updatedAt);
  expect(await listed()).toEqual([second.id, first.id]);
  await expect(update({ groupId: "none" })).rejects.toThrow("Group not found.");

  const chosen = await update({ title: "Bern", research: true });
  expect(chosen).toMatchObject({ title: "Bern", research: true, imageModel: "a/b" });
  expect((await update({ imageModel: null })).imageModel).toBeUndefined();
  await ada.call("sessions.update", { id: second.id, pinned: true });
  expect(await listed()).toEqual([second.id, first.id]);

  await update({ archived: true });
  expect(await listed()).toEqual([second.id]);
  expect(inBrowser.mock.calls).toEqual([
    [first.id, "renamed"],
    [first.id, "archived"],
  ]);
  expect(await listed({ archived: "archived", query: "bern" })).toEqual([first.id]);
  await ada.call("groups.delete", { id: group.id });
  expect(await listed({ archived: "all" })).toEqual([second.id, first.id]);
});

test("a temporary chat is nobody's news, and goes with the last window that leaves it", async () => {
  const { signUp, window } = await trialBackend();
  const token = await signUp("ada");
  const [one, other] = [window(token), window(token)];
  const [changed, removed] = [other.hear("sessions.changed"), other.hear("sessions.removed")];
  const { id } = await one.call("sessions.create", { mode: "chat", temporary: true });
  await one.call("sessions.subscribe", { id });
  await other.call("sessions.subscribe", { id });
  expect(changed).toEqual([]);
  expect(await one.call("sessions.leave", { id })).toEqual({ deleted: false });
  expect(await other.call("sessions.leave", { id })).toEqual({ deleted: true });
  expect(removed).toEqual([{ id }]);

  const kept = await one.call("sessions.create", { mode: "chat", temporary: true });
  expect(await one.call("sessions.keep", { id: kept.id })).toMatchObject({ temporary: null });
  expect(await one.call("sessions.leave", { id: kept.id })).toEqual({ deleted: false });
  await one.call("sessions.keep", { id: kept.id });
  await sleep(2);
  expect(changed).toHaveLength(1);
});

test("a copy in Cowork goes on from a chat, and deleting the chat leaves the copy", async () => {
  const { person, services } = await trialBackend();
  const ada = await person("ada");
  const removed = ada.hear("sessions.removed");
  const { id } = await ada.call("sessions.create", { mode: "chat" });
  const copy = await ada.call("sessions.continueInCowork", { id });
  expect(copy.mode).toBe("work");
  await expect(ada.call("sessions.continueInCowork", { id: copy.id })).rejects.toThrow(
    "Only a chat can be continued in Cowork.",
  );
  for (const followed of [id, copy.id]) await ada.call("sessions.subscribe", { id: followed });
  await ada.call("sessions.delete", { id });
  expect(removed).toEqual([{ id }]);
  expect([...services.connections].map(({ subscriptions }) => [...subscriptions])).toEqual([
    [copy.id],
  ]);
  expect(await ada.call("sessions.list", {})).toMatchObject([{ id: copy.id }]);
});

test("a person's other sign-ins lose a conversation that is kept to one", async () => {
  const { signUp, window, services } = await trialBackend({ surface: "web" });
  const here = window(await signUp("ada"));
  const [{ id: userId } = { id: "" }] = services.accounts.list();
  const there = window(services.accounts.startSession(userId, { clientKind: "web" }).token);
  const { id } = await here.call("sessions.create", { mode: "chat" });
  await there.call("sessions.subscribe", { id });
  const removed = there.hear("sessions.removed");
  await here.call("sessions.update", { id, remoteControl: false });
  expect(removed).toContainEqual({ id });
  expect(await there.call("sessions.list", {})).toEqual([]);
  await expect(there.call("sessions.subscribe", { id })).rejects.toThrow(
    "unavailable on this device",
  );
  expect(await here.call("sessions.list", {})).toHaveLength(1);
});
