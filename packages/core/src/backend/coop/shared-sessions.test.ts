/*
 * Plays one shared session from its first invitation to its end, with Ada as host, Bob as an added
 * account, Carl as an outsider and Eve as a guest over the relay. Accounts make calls with a
 * sessionId, while Eve's connection is already bound to the room and passes none. The steps build
 * on each other: the title, the roles, the collected event arrays and the secret from Eve's
 * admission are all used again further down. Changes that arrive as events are awaited with until,
 * and direct answers are checked at once.
 */
import { accountParticipant } from "@velmora/protocol/coop";
import type { Part } from "@velmora/protocol/messages";
import { expect, test } from "vitest";
import { trialHost, until } from "./trial-guests.ts";

const words = (text: string): Part[] => [{ type: "text", text }];
const refusal = (code: string) => ({ data: { code } });

test("an owner works with an account and with a guest from another computer", async () => {
  const { person, services, guest, errors } = await trialHost([
    { match: { last: "Eve here" }, reply: [{ text: "Hello, Eve.", pieces: 3 }] },
    { reply: [{ text: "Hello." }] },
  ]);
  const [ada, bob, carl] = [await person("Ada"), await person("Bob"), await person("Carl")];
  // Skips the first id, so this relies on the accounts being listed in the order they signed up,
  // Ada before Bob.
  const [, bobId = ""] = services.accounts.list().map(({ id }) => id);
  const { id: sessionId } = await ada.call("sessions.create", {
    mode: "chat",
    model: "ours/scripted",
  });
  await ada.call("sessions.update", { id: sessionId, title: "Trip" });
  const here = { sessionId };

  // An account sees the session from the moment it is added, and nobody else does.
  const bobHears = bob.hear("sessions.changed");
  const gone = "That conversation no longer exists.";
  await expect(bob.call("coop.state", here)).rejects.toThrow(gone);
  // Bob's id is valid and the other isn't. The null state checked afterwards shows that one
  // unknown id refuses the whole call, so Bob isn't added halfway.
  const strangers = { ...here, userIds: [bobId, "nobody"] };
  await expect(ada.call("coop.add", { ...strangers, role: "editor" })).rejects.toThrow(
    "isn’t on this server",
  );
  expect(await ada.call("coop.state", here)).toBeNull();
  const added = await ada.call("coop.add", { ...here, userIds: [bobId], role: "editor" });
  expect(added.participants.map(({ name, role }) => [name, role])).toEqual([
    ["Ada", "host"],
    ["Bob", "editor"],
  ]);
  await until(() => expect(bobHears).toMatchObject([{ title: "Trip", coop: { role: "editor" } }]));
  // Carl gets the same sentence as for a session that doesn't exist, so the refusal doesn't tell
  // him that there is one.
  await expect(carl.call("sessions.subscribe", { id: sessionId })).rejects.toThrow(gone);
  await ada.call("sessions.update", { id: sessionId, title: "Journey" });
  await until(() =>
    expect(bobHears.at(-1)).toMatchObject({ title: "Journey", coop: { role: "editor" } }),
  );

  for (const [window, role] of [
    [ada, "host"],
    [bob, "editor"],
  ] as const) {
    // Both windows see the same count of two, which includes the host, but each sees its own role.
    const { session } = await window.call("sessions.subscribe", { id: sessionId });
    expect(session.coop).toMatchObject({ role, participants: 2 });
  }

  // Somebody with the link waits until the host lets them in.
  const { url } = await ada.call("coop.invite", here);
  const eve = guest("Eve");
  const link = await eve.connect(url);
  // Being connected with the link isn't enough: calls are refused both before hello and after it,
  // until the host admits the guest.
  await expect(link.call("coop.subscribe", {})).rejects.toMatchObject(refusal("forbidden"));
  const welcome = await link.hello();
  expect(welcome).toMatchObject({ admitted: false, hostName: "Ada", title: "Journey" });
  await expect(link.call("coop.state", {})).rejects.toMatchObject(refusal("forbidden"));
  await expect(link.hello()).rejects.toThrow("Already said hello.");
  const door = await ada.call("coop.state", here);
  // The host sees the same fingerprint that Eve got in her welcome, so the two can compare them.
  expect(door?.knocking).toEqual([
    { id: eve.keyId, name: "Eve", fingerprint: welcome.fingerprint },
  ]);
  const admitted = link.hear("admitted");
  // An editor can't open the door. Bob's attempt leaves Eve knocking, so Ada's call with the same
  // knockId still finds her.
  await expect(
    bob.call("coop.admit", { ...here, knockId: eve.keyId, allow: true }),
  ).rejects.toThrow(gone);
  await ada.call("coop.admit", { ...here, knockId: eve.keyId, allow: true });
  await until(() => expect(admitted).toMatchObject([{ participantId: eve.participantId }]));

  // Everybody sees the guest's message and its answer, each event once and in order.
  const events = link.hear("session.event");
  // The listener was set up before this call, so no event can slip by between the snapshot and the
  // first one heard.
  const snapshot = await link.call("coop.subscribe", {});
  await bob.call("sessions.subscribe", { id: sessionId });
  const bobEvents = bob.hear("session.event");
  const { userMessageId } = await link.call("chat.send", { parts: words("Eve here") });
  await services.chat.settle(sessionId);
  // The sequence numbers are left out of the comparison, since only the event itself has to be the
  // same for both listeners.
  await until(() =>
    expect(events.at(-1)).toEqual({ seq: expect.any(Number), event: bobEvents.at(-1)?.event }),
  );
  // Numbers up to the snapshot's are dropped, as it covers them already. With a snapshot at 7 and
  // three later events, the rest must be exactly 8, 9, 10: a gap, a repeat or a swap would fail.
  const numbers = events.map(({ seq }) => seq).filter((seq) => seq > snapshot.seq);
  expect(numbers).toEqual(numbers.map((_, index) => snapshot.seq + 1 + index));
  const { messages } = await bob.call("sessions.subscribe", { id: sessionId });
  expect(messages[0]).toMatchObject({ id: userMessageId, author: eve.participantId });
  expect(messages[1]?.parts).toMatchObject([{ type: "text", text: "Hello, Eve." }]);
  expect((await link.call("coop.state", {}))?.sharedUse).toMatchObject({ requests: 1 });

  // Roles count from the next call on.
  const role = (participantId: string) =>
    ada.call("coop.participant", { ...here, participantId, role: "viewer" });
  await role(eve.participantId);
  await role(accountParticipant(bobId));
  await expect(link.call("chat.send", { parts: words("Again") })).rejects.toThrow(
    "You’re watching this session.",
  );
  // As viewers both are kept from sending, but the guest is told why, while the account gets the
  // sentence for a missing session. Reacting stays open to a viewer, as the next call shows.
  await expect(bob.call("chat.send", { ...here, parts: words("Again") })).rejects.toThrow(gone);
  await link.call("chat.react", { messageId: userMessageId, emoji: "🎉", on: true });

  // Whoever is removed hears nothing more, and comes back only as a stranger.
  const [{ memberSecret } = { memberSecret: "" }] = admitted;
  const ends = link.hear("gone");
  await ada.call("coop.remove", { ...here, participantId: eve.participantId });
  await until(() => expect(ends).toEqual([{ reason: "removed", copy: false }]));
  await expect(link.call("coop.subscribe", {})).rejects.toThrow(
    "You’re no longer in this session.",
  );
  await until(() => expect(link.isClosed()).toBe(true));
  // The secret from the admission stops working with the removal. The invite link still connects,
  // but leads back to waiting at the door.
  await expect(eve.connect(url, memberSecret)).rejects.toThrow();
  expect(await (await eve.connect(url)).hello()).toMatchObject({ admitted: false });

  // The end leaves the host alone, and each account with its copy.
  await ada.call("coop.end", here);
  expect(await ada.call("coop.state", here)).toBeNull();
  await expect(bob.call("sessions.subscribe", { id: sessionId })).rejects.toThrow(gone);
  // Bob loses the shared session itself and keeps a copy under a new title. Carl, who never took
  // part, has nothing in his list.
  expect(await bob.call("sessions.list", {})).toMatchObject([{ title: "Journey (co-op)" }]);
  expect(await carl.call("sessions.list", {})).toEqual([]);
  // The refusals provoked above are ordinary answers, so none of them may show up among the logged
  // errors.
  expect(errors).toEqual([]);
});
