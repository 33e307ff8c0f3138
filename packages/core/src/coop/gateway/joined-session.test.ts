import { expect, test } from "vitest";
import { textsOf, trialShared, until, words } from "./trial-joined.ts";

test("a guest joins by a link, sees the history and live answers, writes, and leaves with a copy", async () => {
  const { bob, ada, hosted, host, invite, knock, admit, guest } = await trialShared();
  const id = await knock();
  expect(await knock()).toBe(id);
  expect(await bob.call("sessions.list", {})).toMatchObject([
    { id, mode: "chat", coop: { role: "editor", hostName: "Ada", mirror: true } },
  ]);
  const early = bob.call("chat.send", { sessionId: id, parts: words("Let me in!") });
  await expect(early).rejects.toMatchObject({
    message: "Waiting for Ada to let you in.",
    data: { code: "forbidden" },
  });
  expect((await bob.call("sessions.subscribe", { id })).messages).toEqual([]);

  const events = bob.hear("session.event");
  await admit();
  await until(() => expect(events.map(({ event }) => event.type)).toContain("resync"));
  const snapshot = await bob.call("sessions.subscribe", { id });
  expect(textsOf(snapshot.messages)).toEqual(["Hello, model.", "From Ada’s model."]);

  await bob.call("chat.send", { sessionId: id, parts: words("And hello from me.") });
  await until(() => expect(events.some(({ event }) => event.type === "done")).toBe(true));
  expect(events.filter(({ event }) => event.type === "delta")).not.toEqual([]);
  expect(new Set(events.map(({ sessionId }) => sessionId))).toEqual(new Set([id]));
  await host.services.chat.settle(hosted);
  const { messages } = await ada.call("sessions.subscribe", { id: hosted });
  expect(textsOf(messages).slice(2)).toEqual(["And hello from me.", "From Ada’s model."]);
  expect(messages[2]?.author).toMatch(/^peer:/);

  const removed = bob.hear("sessions.removed");
  await bob.call("coop.leave", { sessionId: id });
  expect(removed).toEqual([{ id }]);
  const [copy, ...others] = await bob.call("sessions.list", {});
  expect(others).toEqual([]);
  expect(copy?.title).toMatch(/\(co-op\)$/);
  const kept = await bob.call("sessions.subscribe", { id: copy?.id ?? "" });
  expect(textsOf(kept.messages)).toEqual(textsOf(messages));
  await until(async () => {
    const state = await ada.call("coop.state", { sessionId: hosted });
    expect(state?.participants).toHaveLength(1);
  });
  expect(invite).toContain("#v1.");
  expect([...host.errors, ...guest.errors]).toEqual([]);
});
