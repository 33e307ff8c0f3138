/*
 * Checks what stays with a guest (Bob) once a session joined from a host (Ada) is declined, left,
 * ended by the host, cut off in the middle of a reply or interrupted by a restart. The tests act
 * through the calls of both people's windows and use `until` for effects that reach the other side
 * later. Some also read the guest's database, secrets or blobs directly, because the session list
 * alone can't show whether a row, a key or a file is really there. Event listeners are attached
 * before the step whose events they collect.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { dispose } from "../../backend/dispose.ts";
import { textsOf, trialComputer, trialShared, until, words } from "./trial-joined.ts";

/**
 * `coop.*`, `chat.*`, `files.*` and `artifacts.*` name the session as `sessionId`, while
 * `sessions.*` calls take `id`.
 */
const asked = (id: string) => ({ sessionId: id });

test("a guest who is turned away keeps nothing, and one who gives up waiting keeps no copy", async () => {
  const { bob, guest, knock, admit, host } = await trialShared();
  const removed = bob.hear("sessions.removed");
  const id = await knock();
  await admit(false);
  // A decline removes the membership itself instead of marking it as ended, so the list and the
  // table are both empty afterwards.
  await until(() => expect(removed).toEqual([{ id }]));
  expect(await bob.call("sessions.list", {})).toEqual([]);
  expect(guest.services.database.all("SELECT id FROM coop_memberships")).toEqual([]);

  // The id is derived from the room and the host's session, so knocking again after a decline
  // leads to the same one.
  expect(await knock()).toBe(id);
  // Bob isn't admitted yet, so `leave` finds `mayKeep` false and makes no copy, whatever the
  // host's settings say. The entry stays, marked as ended.
  await bob.call("coop.leave", asked(id));
  expect(await bob.call("sessions.list", {})).toMatchObject([{ id, coop: { ended: true } }]);
  expect([...host.errors, ...guest.errors]).toEqual([]);
});

test("a session that ended stays until it is forgotten, or comes back as the person kept it", async () => {
  const { bob, ada, hosted, join: enter, host, guest } = await trialShared();
  const id = await enter();
  // Has to come before Bob leaves: with copies allowed, a copy would take the place of the ended
  // entry that this test looks at.
  await ada.call("coop.settings", { sessionId: hosted, settings: { guestsKeepCopy: false } });
  await bob.call("sessions.update", { id, title: "  Ours  ", pinned: true, unread: true });
  // The model is the host's to change, and one such field refuses the whole update: the title is
  // still "Ours" below, not "X".
  await expect(bob.call("sessions.update", { id, title: "X", model: "m" })).rejects.toThrow(
    "Only Ada can change that.",
  );
  // Lets the mirror see the conversation while the host can still be asked. After the end `host()`
  // refuses, and the messages read below are those seen before.
  await bob.call("sessions.subscribe", { id });
  await bob.call("coop.leave", asked(id));
  const ended = { id, title: "Ours", coop: { ended: true }, pinnedAt: expect.any(Number) };
  expect(await bob.call("sessions.list", {})).toMatchObject([ended]);
  const kept = await bob.call("sessions.subscribe", { id });
  expect(textsOf(kept.messages)).toEqual(["Hello, model.", "From Ada’s model."]);
  await expect(bob.call("chat.send", { ...asked(id), parts: words("Hm?") })).rejects.toThrow(
    "Co-op ended for this session.",
  );

  // Joining again revives the same entry: the person's title and the unread mark are still there,
  // and the ended mark is gone.
  expect(await enter()).toBe(id);
  const [again] = await bob.call("sessions.list", {});
  expect(again).toMatchObject({ title: "Ours", finishedUnseen: true });
  expect(again?.coop?.ended).toBeUndefined();
  await bob.call("sessions.markSeen", { id });
  // A title of nothing but blanks takes away the person's own title, so the summary falls back to
  // the host's.
  expect(await bob.call("sessions.update", { id, title: "  " })).toMatchObject({
    title: expect.not.stringMatching("Ours"),
    finishedUnseen: false,
  });

  // Copies are still switched off, so the host's end also leaves an ended entry, which stays until
  // Bob deletes it.
  await ada.call("coop.end", { sessionId: hosted });
  await until(async () =>
    expect(await bob.call("sessions.list", {})).toMatchObject([{ coop: { ended: true } }]),
  );
  await bob.call("sessions.delete", { id });
  expect(await bob.call("sessions.list", {})).toEqual([]);
  expect([...host.errors, ...guest.errors]).toEqual([]);
});

test("the host’s end leaves guests a copy with its pictures", async () => {
  const { bob, ada, hosted, join: enter, guest, host } = await trialShared();
  const id = await enter();
  const picture = {
    name: "a.png",
    mime: "image/png",
    dataBase64: Buffer.from("picture").toString("base64"),
  };
  const file = await bob.call("files.upload", { ...asked(id), ...picture });
  await bob.call("chat.send", {
    ...asked(id),
    parts: [{ type: "image", mime: file.mime, blob: file.blob }, ...words("Look.")],
  });
  await host.services.chat.settle(hosted);
  // The upload went to the host alone. Without this check, the read at the end could succeed with
  // a file that was here all along.
  expect(guest.services.blobs.info(file.blob)).toBeUndefined();
  await ada.call("coop.end", { sessionId: hosted });
  // The pattern has one element, so it also requires that the copy replaced the joined entry
  // instead of standing beside it.
  await until(async () => {
    expect(await bob.call("sessions.list", {})).toMatchObject([
      { title: expect.stringMatching(/\(co-op\)$/) },
    ]);
  });
  expect((await guest.services.blobs.read(file.blob)).toString()).toBe("picture");
});

test("a session that ends in the middle of a reply leaves guests what was written so far", async () => {
  // The first script answers only a message with "slowly" and falls silent after "Once upon a", so
  // that reply can't finish before the session ends. The second answers the other messages.
  const {
    bob,
    ada,
    hosted,
    join: enter,
    host,
  } = await trialShared({
    hosts: [
      { match: { last: "slowly" }, reply: [{ text: "Once upon a" }, { fault: "silence" }] },
      { reply: [{ text: "From Ada’s model." }] },
    ],
  });
  const id = await enter();
  await ada.call("sessions.update", { id: hosted, title: "Tales" });
  // The copy takes its title from the guest's membership, so the new one must have arrived before
  // the end: "Tales" then becomes "Tales (co-op)".
  await until(async () =>
    expect(await bob.call("sessions.list", {})).toMatchObject([{ title: "Tales" }]),
  );
  await bob.call("sessions.subscribe", { id });
  const events = bob.hear("session.event");
  await ada.call("chat.send", { sessionId: hosted, parts: words("Tell it slowly.") });
  // Ending before the first delta could give a copy without any of the reply.
  await until(() => expect(events.map(({ event }) => event.type)).toContain("delta"));
  await ada.call("coop.end", { sessionId: hosted });
  await until(async () => {
    const [copy] = await bob.call("sessions.list", {});
    expect(copy?.title).toBe("Tales (co-op)");
    const { messages } = await bob.call("sessions.subscribe", { id: copy?.id ?? "" });
    expect(textsOf(messages).at(-1)).toBe("Once upon a");
  });
  // The silent reply is still open at the host, since ending co-op doesn't stop Ada's own run.
  await ada.call("chat.stop", { sessionId: hosted });
  expect(host.errors).toEqual([]);
});

test("a guest whose admission was lost on the way still gets the secret with which they come back", async () => {
  const { bob, guest, relay, knock, admit } = await trialShared();
  const id = await knock();
  // Takes the room id out of the mirror's id, as `roomSecretId` needs it. The first piece is the
  // prefix and the last the host's session; the middle is joined again because a room id may
  // itself contain underscores: "p_ab_c_s" gives "ab_c". It works only without an account tag at
  // the end.
  const secretId = `coop-psk-${id.split("_").slice(1, -1).join("_")}`;
  const invited = await guest.services.secrets.get(secretId);
  // Swallows all that the host sends while the guest's messages still pass, so the host admits Bob
  // but he doesn't hear of it.
  relay.carry = ({ from, bytes }) => (from === "host" ? [] : [bytes]);
  await admit();
  // The host's connection is cut before messages flow again, so the secret can reach Bob only
  // after a new connection.
  relay.drop("host");
  relay.carry = ({ bytes }) => [bytes];
  await until(async () => expect(await guest.services.secrets.get(secretId)).not.toBe(invited));
  await until(async () =>
    expect(await bob.call("coop.state", asked(id))).toMatchObject({ role: "editor" }),
  );
});

test("after a restart guests are back in their sessions, with the model that they chose", async () => {
  const folder = mkdtempSync(join(tmpdir(), "velmora-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // Both runs use these folders, which is how the second finds the membership, the secrets and the
  // account of the first.
  const platform = { configDir: folder, dataDir: join(folder, "data") };
  const {
    bob,
    ada,
    hosted,
    join: enter,
    guest,
    host,
    relay,
    token,
  } = await trialShared({ platform });
  const id = await enter();
  await bob.call("coop.models", { ...asked(id), models: "own", model: "local/scripted" });
  await dispose(guest.services);
  // Waits until the host has noticed that Bob is gone, so that what follows is a real return.
  await until(async () => {
    const state = await ada.call("coop.state", { sessionId: hosted });
    expect(state?.participants.map(({ online }) => online)).toContain(false);
  });

  // This reply differs from Ada's, so the last assertion shows that Bob's own model answered and
  // his choice outlived the restart.
  const next = await trialComputer(relay, [{ reply: [{ text: "Bob’s again." }] }], platform);
  const back = next.window(token);
  // Nothing has been resumed yet: the mirror has neither link nor snapshot, so it shows the entry
  // without messages and refuses to send with `host_away`.
  const away = await back.call("sessions.subscribe", { id });
  expect(away).toMatchObject({ messages: [], session: { id } });
  expect(await back.call("artifacts.list", asked(id))).toEqual([]);
  await expect(back.call("chat.send", { ...asked(id), parts: words("Hm?") })).rejects.toMatchObject(
    {
      data: { code: "host_away" },
    },
  );
  const events = back.hear("session.event");
  next.services.coopGateway.resume();
  // The resync tells windows to read the session again; sending earlier could still meet
  // `host_away`.
  await until(() => expect(events.map(({ event }) => event.type)).toContain("resync"));
  await back.call("chat.send", { ...asked(id), parts: words("I’m back.") });
  await host.services.chat.settle(hosted);
  const { messages } = await back.call("sessions.subscribe", { id });
  expect(textsOf(messages).slice(-2)).toEqual(["I’m back.", "Bob’s again."]);
  expect([...host.errors, ...next.errors]).toEqual([]);
});
