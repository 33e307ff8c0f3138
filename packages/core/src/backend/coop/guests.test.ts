/*
 * Tests what passes between a host and guests: saved copies, profiles, results of lent tools and
 * the shared diff. Each test calls the function itself over trial services with one account, ada,
 * whose connection also records the events sent to it.
 */
import { expect, onTestFinished, test } from "vitest";
import { madeMessage } from "../../sessions/made-message.ts";
import type { AgentTool } from "../../tools/agent-tool.ts";
import { trialServices } from "../trial-services.ts";
import { guestProfile } from "./guest-profile.ts";
import { runLentTool } from "./lent-call.ts";
import { saveCoopCopy } from "./save-copy.ts";
import { sharedDiff } from "./shared-diff.ts";

async function start() {
  const { services, signUp, connect, end } = await trialServices();
  onTestFinished(end);
  const { connection, events } = connect({ token: await signUp("ada") });
  return { services, events, userId: connection.auth?.user.id ?? "" };
}

test("a guest keeps a conversation as a chat of their own, without links out of it", async () => {
  const { services, events, userId } = await start();
  // The two messages name each other as parent, and the first also points to a message that isn't
  // in the list. A copy that kept these links would have no first message, and walking up its
  // parents would never end.
  const messages = [
    madeMessage("user", "Hi", {
      id: "m1",
      // A host could close the line to a ring.
      parentId: "m2",
      summarizesThroughId: "elsewhere",
    }),
    madeMessage("assistant", "Hello", { id: "m2", parentId: "m1", summarizesThroughId: "m1" }),
  ];
  const id = await saveCoopCopy(services, userId, messages, "Trip");
  // One message without a parent in the whole database means that the ring was cut at one place
  // and nothing else came loose.
  const ends = "SELECT id FROM messages WHERE parent_id IS NULL";
  expect(services.database.all(ends)).toHaveLength(1);
  const [first, second, ...more] = (await services.sessions.branch(id)).messages;
  expect(first).toMatchObject({ sessionId: id, parentId: null, summarizesThroughId: null });
  expect(second).toMatchObject({ parentId: first?.id, summarizesThroughId: first?.id });
  // Copies get new ids, as the originals may stand in the same database. The rest is spread in
  // too, so a third message would put undefined next to the ids without failing here.
  expect([first?.id, second?.id, ...more]).not.toContain("m1");
  // Lets the event loop turn once, so that the broadcast has reached the connection before its
  // events are looked at.
  await new Promise(setImmediate);
  expect(events).toMatchObject([
    { name: "sessions.changed", payload: { id, mode: "chat", title: "Trip (co-op)" } },
  ]);
});

test("a host sees a guest’s name and small pictures", async () => {
  const { services, userId } = await start();
  const { accounts, blobs, prefs } = services;
  const withAvatar = async (size: number, mime = "image/png") => {
    const avatar = await blobs.put(new Uint8Array(size), mime);
    accounts.update(userId, { avatar: avatar.sha256 });
    // The first 22 characters are just the prefix of a PNG data URL, up to and including the
    // comma.
    return (await guestProfile(services, userId)).avatar?.slice(0, 22);
  };
  // The limit itself still passes, and one byte more gives no picture. The SVG is small enough and
  // fails by its type alone.
  expect(await withAvatar(60_000)).toBe("data:image/png;base64,");
  expect(await withAvatar(60_001)).toBeUndefined();
  expect(await withAvatar(9, "image/svg+xml")).toBeUndefined();
  expect(await guestProfile(services, userId)).toEqual({ name: "ada", avatar: null });
  // The chosen name wins over the account's once its spaces are trimmed. An id without an account
  // falls back to Guest.
  prefs.set(userId, ["callMe"], " Ada L. ");
  expect((await guestProfile(services, userId)).name).toBe("Ada L.");
  expect((await guestProfile(services, "gone")).name).toBe("Guest");
});

test("a lent tool answers with its pictures, and without those that are gone", async () => {
  const { services } = await start();
  const picture = await services.blobs.put(new Uint8Array([1, 2, 3]), "image/png");
  const image = (blob: string) => ({ type: "image" as const, blob, mime: "image/png" });
  const text = { type: "text" as const, text: "Look" };
  const tool: AgentTool = {
    name: "look",
    description: "",
    inputSchema: {},
    readOnly: true,
    // The second image names a blob that was never stored, so it must drop out while the text and
    // the real picture keep their order.
    run: async () => ({ content: [text, image(picture.sha256), image("gone")], isError: true }),
  };
  const answer = await runLentTool(services, tool, {}, new AbortController().signal);
  // The bytes 1, 2 and 3 are AQID in base64.
  const sent = { type: "image_data", mime: "image/png", dataBase64: "AQID" };
  expect(answer).toEqual({ content: [text, sent], isError: true });
});

test("people see what a session changed in its owner’s folder alone", async () => {
  const { services, userId } = await start();
  const { id } = await services.sessions.create({ mode: "code", userId });
  const nothing = { diff: "", truncated: false, base: null };
  expect(await sharedDiff(services, id, null)).toEqual(nothing);
  // With a workspace named, the diff needs its folder. No w1 was set up here, so the call rejects
  // instead of giving the empty diff from above.
  const inFolder = await services.sessions.create({ mode: "code", userId, workspaceId: "w1" });
  await expect(sharedDiff(services, inFolder.id, null)).rejects.toMatchObject({
    code: "workspace_unavailable",
  });
});
