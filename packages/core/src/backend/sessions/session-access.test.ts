/*
 * Tests who may see a session and which files a message may name, against a whole trial backend
 * with several signed-in clients. The first test sets one person's two sign-ins against a
 * stranger, then changes sign-ins and preferences and looks at what each client is told. The
 * second tries the same message before and after the file is granted.
 */
import { expect, onTestFinished, test } from "vitest";
import { type TrialServices, trialServices } from "../trial-services.ts";
import { ownBlobsOnly } from "./message-checks.ts";

async function server(): Promise<TrialServices> {
  // The surface matters: on the desktop, SessionAccess lets owners see their sessions without
  // looking at remoteControl.
  const backend = await trialServices({ surface: "web" });
  onTestFinished(async () => {
    // Ending first means that errors gathered during the shutdown fail the test too.
    await backend.end();
    expect(backend.errors).toEqual([]);
  });
  return backend;
}

test("a person's other devices see a session as far as its owner allows it", async () => {
  const { services, signUp, connect } = await server();
  const { accounts, sessions, sessionAccess, prefs } = services;
  const phone = connect({ token: await signUp("ada") });
  const userId = phone.connection.auth?.user.id ?? "";
  const client = { clientKind: "web" } as const;
  const browser = connect({ token: accounts.startSession(userId, client).token });
  const stranger = connect({ token: await signUp("bob") });
  const originClient = phone.connection.auth?.sessionId;
  const create = async (overrides: object) =>
    (await sessions.create({ mode: "chat", userId, overrides: { originClient, ...overrides } })).id;
  const open = await create({});
  const closed = await create({ remoteControl: false });
  // The child has no overrides of its own; access follows its parent, so it is as closed as that
  // one.
  const child = (await sessions.create({ mode: "chat", userId, parentSessionId: closed })).id;

  const seenBy = async ({ connection }: typeof phone) => {
    const context = { connection, signal: new AbortController().signal };
    // Refusals become their messages, so that one comparison covers all three sessions.
    const answers = [open, closed, child].map((id) =>
      sessionAccess.sessionFor(id, context, "chat.send").then(
        () => "seen",
        (error: Error) => error.message,
      ),
    );
    return Promise.all(answers);
  };
  const elsewhere = "That conversation is unavailable on this device.";
  const gone = "That conversation no longer exists.";
  expect(await seenBy(phone)).toEqual(["seen", "seen", "seen"]);
  expect(await seenBy(browser)).toEqual(["seen", elsewhere, elsewhere]);
  expect(await seenBy(stranger)).toEqual([gone, gone, gone]);

  // A browser that is signed out for good leaves nothing behind that nobody can reach.
  const other = accounts.startSession(userId, client);
  // Started from a third sign-in and closed to others, so the phone is refused until that sign-in
  // ends. After the logout the chat counts as orphaned, and any sign-in of its owner may open it.
  const lost = await create({
    originClient: accounts.authenticate(other.token)?.sessionId,
    remoteControl: false,
  });
  const canSee = async () => {
    const session = await sessions.getRow(lost);
    return session && sessionAccess.canAccessSession(session, phone.connection);
  };
  expect(await canSee()).toBe(false);
  accounts.logout(accounts.authenticate(other.token)?.sessionId ?? "");
  expect(await canSee()).toBe(true);

  browser.connection.subscriptions.add(open);
  // With the preference off, the browser loses even the open session, and its subscription must go
  // with it. The phone keeps access because the sessions it follows in the list began there or are
  // orphaned.
  prefs.set(userId, ["remoteControl"], false);
  await sessionAccess.syncRemoteAccess(userId);
  await expect
    .poll(() => browser.events)
    .toContainEqual({
      name: "sessions.removed",
      payload: { id: open },
    });
  expect(browser.connection.subscriptions.size).toBe(0);
  // One event each for open, closed and lost. Lists leave out the sub-agent's session, and the
  // phone has nothing removed.
  expect(phone.events.map(({ name }) => name)).toEqual(Array(3).fill("sessions.changed"));
});

test("a message can't bring in somebody else's file, however deep it is named", async () => {
  const { services, signUp, connect } = await server();
  const { connection } = connect({ token: await signUp("ada") });
  const context = { connection, signal: new AbortController().signal };
  const { sha256 } = await services.blobs.putText("Bob's");
  // The file sits two arrays deep: blobsIn walks 0, content, 0 and then finds the key blob.
  const parts = [{ type: "tool_result", content: [{ type: "image", blob: sha256 }] }];
  const refusal = "That attachment no longer exists. Attach it again.";
  await expect(ownBlobsOnly(services, parts, context)).rejects.toThrow(refusal);
  // The same parts pass once the file is granted, which shows that the missing right caused the
  // refusal and not the shape of the message.
  services.blobAccess.grant(connection.auth?.user.id ?? "", sha256);
  await ownBlobsOnly(services, parts, context);
});
