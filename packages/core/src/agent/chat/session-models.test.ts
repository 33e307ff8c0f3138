/*
 * Runs trial chats to pin down which model answers a session. Two tests point the session's row at
 * a hidden model, send messages and then read the row, the notes or the stored error; the last
 * sets a side chat beside its parent. Every say is followed by idle, so that the asserts read a
 * settled session.
 */
import { expect, test } from "vitest";
import { ModelHiddenError } from "../../providers/model-unavailable.ts";
import type { ModelSource } from "../ports.ts";
import { scriptedServices } from "../scripted-services.ts";
import { trialChat } from "../trial-chat.ts";
import { says } from "../turn/scripted-turn.ts";
import { madeModel } from "./made-model.ts";

/** Two models, of which an admin has hidden the first. */
const models: ModelSource = {
  ...scriptedServices.models,
  resolve: async (ref) => {
    // The error's type matters: resolveSessionModel looks for a fallback on ModelHiddenError only
    // and rethrows anything else.
    if (ref === "a/old") throw new ModelHiddenError(ref);
    return madeModel(() => says("Hello"), { ref, displayName: "New" });
  },
  listModels: async () => [madeModel(() => [], { ref: "b/new" }).info],
  firstAvailable: async () => "b/new",
};

test("a session whose model was hidden goes on with another, and its model is told once", async () => {
  const { repo, sessionId, say, idle, lines } = await trialChat(() => [], { models });
  await repo.update(sessionId, { model: "a/old" });
  // The first message replaces a/old by b/new in the row, so the second resolves b/new directly
  // and adds no second note.
  for (const text of ["Hi", "And now?"]) {
    await say(text);
    await idle();
  }
  expect((await repo.getRow(sessionId))?.model).toBe("b/new");
  const notes = (await lines()).filter((line) => line.includes("no longer available"));
  expect(notes).toEqual([
    'user context:The model "a/old" is no longer available to you, so this conversation continues on New (b/new). Choose another model in the model menu if you prefer.',
  ]);
});

test("without another model the person reads that there is none of that name", async () => {
  // Only the list is emptied. firstAvailable still names b/new, yet the turn fails instead of
  // falling back to it.
  const none = { ...models, listModels: async () => [] };
  const { repo, sessionId, say, idle } = await trialChat(() => [], { models: none });
  await repo.update(sessionId, { model: "a/old" });
  await say("Hi");
  await idle();
  expect((await repo.branch(sessionId)).messages.at(-1)?.error).toMatchObject({
    code: "no_model",
    message: 'There\'s no model "a/old".',
    fix: "settings/models",
  });
});

test("a side chat runs on the model of its main session, and a chat keeps what it began on", async () => {
  const { repo, parts, sessionId, say, idle } = await trialChat(() => says("Hello"));
  await say("Hi");
  await idle();
  const main = await repo.getRow(sessionId);
  expect(main?.model).toBe("test/model");
  const { id } = await repo.create({
    mode: "chat",
    model: "a/own",
    parentSessionId: sessionId,
    overrides: { sideChat: true },
  });
  const sideChat = await repo.getRow(id);
  // modelRef prefers the parent's row, so test/model wins over the side chat's own a/own.
  expect(sideChat && (await parts.models.modelRef(sideChat))).toBe("test/model");
});
