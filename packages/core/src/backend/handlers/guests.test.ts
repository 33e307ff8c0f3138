import { accountParticipant, type Participant, type ParticipantRole } from "@velmora/protocol/coop";
import { expect, test } from "vitest";
import type { CoopParticipant } from "../../agent/ports.ts";
import { newMessage } from "../../sessions/new-message.ts";
import type { Coop, OwnView } from "../areas/coop.ts";
import type { Services } from "../services.ts";
import { trialBackend } from "./trial-backend.ts";

/** Shares one session between its host and a guest. */
function share({ coop }: Services, sessionId: string, hostId: string, guestId: string) {
  const person = (userId: string, name: string, role: ParticipantRole) => ({
    ...({ id: accountParticipant(userId), kind: "account", userId, peerKey: null } as const),
    ...({ name, role, models: "host", model: null, trusted: false } as const),
    ...{ avatar: null, online: true, joinedAt: 0 },
  });
  const people = new Map<string, Participant & CoopParticipant>([
    [hostId, person(hostId, "Ada", "host")],
    [guestId, person(guestId, "Bob", "viewer")],
  ]);
  const place = (id: string, userId: string) => (id === sessionId && people.get(userId)) || null;
  let view: OwnView = {
    ...{ title: null, pinnedAt: null, groupId: null, archivedAt: null, finishedUnseenAt: 1 },
  };
  Object.assign(coop, {
    isShared: (id) => id === sessionId,
    list: () => [...people.values()],
    participantOfUser: place,
    participant: (id, one) => place(id, one.replace("account:", "")),
    guestAccounts: () => [guestId],
    joinedBy: (userId) => (userId === guestId ? [sessionId] : []),
    ownView: (id, userId) => (id === sessionId && userId === guestId ? view : null),
    changeOwnView: (_id, _userId, change) => {
      view = { ...view, ...change };
    },
  } satisfies Partial<Coop>);
  return { become: (role: ParticipantRole) => people.set(guestId, person(guestId, "Bob", role)) };
}

test("a guest keeps a shared conversation in their own way, and does what their role allows", async () => {
  const { person, services } = await trialBackend({ surface: "web" });
  const [ada, bob] = [await person("ada"), await person("bob")];
  const { id } = await ada.call("sessions.create", { mode: "chat" });
  await ada.call("sessions.update", { id, title: "Trip" });
  const [hostId = "", guestId = ""] = services.accounts.list().map((account) => account.id);
  const guest = share(services, id, hostId, guestId);

  expect(await bob.call("sessions.list", {})).toMatchObject([
    { id, title: "Trip", finishedUnseen: true, coop: { role: "viewer", hostName: "Ada" } },
  ]);
  await bob.call("sessions.markSeen", { id });
  await bob.call("sessions.update", { id, title: "With Ada", archived: true });
  await expect(bob.call("sessions.update", { id, research: true })).rejects.toThrow(
    "Only Ada can change that.",
  );
  expect(await bob.call("sessions.list", {})).toEqual([]);
  expect(await bob.call("sessions.list", { archived: "all", query: "with" })).toMatchObject([
    { title: "With Ada", finishedUnseen: false },
  ]);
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
  await expect(preview).rejects.toMatchObject({ data: { code: "not_waiting" } });
  await expect(bob.call("chat.send", { sessionId: id, parts })).rejects.toThrow("no longer exists");
  guest.become("editor");
  const edit = bob.call("chat.edit", { sessionId: id, messageId, parts });
  await expect(edit).rejects.toMatchObject({ data: { code: "forbidden" } });
  await expect(bob.call("sessions.delete", { id })).rejects.toThrow("no longer exists");
  expect(await bob.call("sessions.leave", { id })).toEqual({ deleted: false });
});
