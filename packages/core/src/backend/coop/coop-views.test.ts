/*
 * Checks that presence follows open connections and that removal cuts a person off from the
 * session and the agents under it. Subscriptions are set directly on the connections, as they are
 * what decides who is online and who hears events.
 */
import { expect, onTestFinished, test } from "vitest";
import { trialServices } from "../trial-services.ts";

test("who closes the window goes offline, and who is removed hears nothing more of the session", async () => {
  const { services, signUp, connect, errors, end } = await trialServices({ surface: "web" });
  onTestFinished(end);
  const { coop, sessions, chat } = services;
  const [ada, bob] = [
    connect({ token: await signUp("ada") }),
    connect({ token: await signUp("bob") }),
  ];
  const [adaId, bobId] = [ada, bob].map(({ connection }) => connection.auth?.user.id ?? "");
  if (!adaId || !bobId) throw new Error("Nobody is signed in.");
  const session = { mode: "chat", userId: adaId } as const;
  const { id } = await sessions.create(session);
  // A child session stands in for an agent that works under the shared one.
  const agent = await sessions.create({ ...session, parentSessionId: id });
  coop.start(id);
  coop.addAccount(id, bobId, "editor");
  const online = () => coop.list(id).map((person) => person.online);

  for (const { connection } of [ada, bob]) connection.subscriptions.add(id).add(agent.id);
  expect(online()).toEqual([true, true]);
  ada.close();
  // Ada is still a participant, but without an open connection she is shown as offline.
  expect(bob.events.at(-1)?.payload).toMatchObject({
    event: { type: "presence", participants: [{ online: false }, { online: true }] },
  });

  coop.remove(id, `account:${bobId}`);
  // The subscriptions go a little after the removal, so the test waits before it counts Bob's
  // events.
  await expect.poll(() => [...bob.connection.subscriptions]).toEqual([]);
  const heard = bob.events.length;
  chat.notify(agent.id, { type: "queued", ahead: 1 });
  expect([bob.events.length, errors]).toEqual([heard, []]);
});
