/*
 * Follows one conversation shared between its host, ada, and a guest, bob, to show which changes
 * stay in the guest's own view and which the role forbids. The steps build on each other: bob
 * starts as a viewer, becomes an editor near the end and finally leaves.
 */
import { accountParticipant } from "@velmora/protocol/coop";
import { expect, test } from "vitest";
import { newMessage } from "../../sessions/new-message.ts";
import { trialBackend } from "./trial-backend.ts";

test("a guest keeps a shared conversation in their own way, and does what their role allows", async () => {
  const { person, services } = await trialBackend({ surface: "web" });
  const [ada, bob] = [await person("ada"), await person("bob")];
  const { id } = await ada.call("sessions.create", { mode: "chat" });
  await ada.call("sessions.update", { id, title: "Trip" });
  // The accounts are listed with ada first, so the second id is bob's.
  const [, guestId = ""] = services.accounts.list().map((account) => account.id);
  await ada.call("coop.add", { sessionId: id, userIds: [guestId], role: "viewer" });
  // This marks the conversation as finished but unseen for bob alone, which gives markSeen
  // something to clear.
  services.coop.changeOwnView(id, guestId, { finishedUnseenAt: 1 });

  expect(await bob.call("sessions.list", {})).toMatchObject([
    { id, title: "Trip", finishedUnseen: true, coop: { role: "viewer", hostName: "ada" } },
  ]);
  await bob.call("sessions.markSeen", { id });
  await bob.call("sessions.update", { id, title: "With Ada", archived: true });
  // Title and archiving are kept per person, but research belongs to the conversation itself, so a
  // guest can't change it.
  await expect(bob.call("sessions.update", { id, research: true })).rejects.toThrow(
    "Only ada can change that.",
  );
  // Bob archived the conversation in his view, so his usual list is empty.
  expect(await bob.call("sessions.list", {})).toEqual([]);
  // The search finds bob's own title, "With Ada", whatever the case of its letters.
  expect(await bob.call("sessions.list", { archived: "all", query: "with" })).toMatchObject([
    { title: "With Ada", finishedUnseen: false },
  ]);
  // Ada still sees "Trip", not archived.
  expect(await ada.call("sessions.list", {})).toMatchObject([
    { title: "Trip", archivedAt: null, coop: { role: "host", participants: 2 } },
  ]);

  const parts = [{ type: "text" as const, text: "Hi" }];
  const said = newMessage(id, { role: "user", parts });
  const { id: messageId } = await services.sessions.appendMessage(said);
  await bob.call("chat.react", { sessionId: id, messageId, emoji: "🎉", on: true });
  expect((await ada.call("sessions.subscribe", { id })).reactions).toMatchObject({
    [messageId]: [{ emoji: "🎉", participants: [accountParticipant(guestId)] }],
  });
  const preview = bob.call("chat.changePreview", { sessionId: id, interactionId: "i" });
  // The code is not_waiting rather than forbidden: no interaction "i" is pending.
  await expect(preview).rejects.toMatchObject({ data: { code: "not_waiting" } });
  await expect(bob.call("chat.send", { sessionId: id, parts })).rejects.toThrow("no longer exists");
  const participantId = accountParticipant(guestId);
  await ada.call("coop.participant", { sessionId: id, participantId, role: "editor" });
  const edit = bob.call("chat.edit", { sessionId: id, messageId, parts });
  // Even an editor can't edit this message, which was appended without naming bob as its author.
  await expect(edit).rejects.toMatchObject({ data: { code: "forbidden" } });
  await expect(bob.call("sessions.delete", { id })).rejects.toThrow("no longer exists");
  expect(await bob.call("sessions.leave", { id })).toEqual({ deleted: false });
});
