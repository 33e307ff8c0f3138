/*
 * Plays `/compact` through a whole trial chat, where a compaction competes with messages, a second
 * `/compact` and a Stop. The scripted summarizer runs code in the middle of its answer, which lets
 * each test act at the moment the summary is being written. The results are read from the stored
 * lines, the emitted events and the session's status.
 */
import { expect, test } from "vitest";
import { type Answer, words } from "../scripted-chat.ts";
import { trialChat } from "../trial-chat.ts";
import { says } from "../turn/scripted-turn.ts";

/** A conversation of one turn; `summarizer` answers the request for its summary. */
async function startWith(summarizer: Answer) {
  // The first reply answers "Hi", the second request is the one for the summary, and later ones
  // get "And on".
  const replies: Answer[] = [() => says("Hello"), summarizer];
  const started = await trialChat((request) =>
    (replies.shift() ?? (() => says("And on")))(request),
  );
  await started.say("Hi");
  // A running turn would make compact refuse, so the first one has to be over.
  await started.idle();
  return started;
}

test("the person has a conversation summarized, and what they write meanwhile comes next", async () => {
  const { chat, sessionId, idle, lines, told, status } = await startWith(async function* ({
    messages,
  }) {
    // It is answered, so nobody has to take it up again.
    expect(JSON.stringify(messages)).not.toContain("<state>");
    await chat.queue(sessionId, words("Go on"));
    yield* says("They greeted each other.");
  });
  const compacting = chat.compact(sessionId, "names");
  // The first call wasn't awaited and still has the session, so the second is refused at once.
  await expect(chat.compact(sessionId)).rejects.toThrow("Stop the response before compacting");
  await compacting;
  await idle();
  const [, , command, summary, ...rest] = await lines();
  expect(command).toBe("user context:");
  expect(summary).toContain("They greeted each other.");
  // The queued message isn't part of the summary; it follows it and gets a turn of its own.
  expect(rest).toEqual([expect.stringContaining("text:Go on"), "assistant text:And on (end)"]);
  expect(told("compacting").at(-1)).toMatchObject({ active: false });
  expect(await status()).toBe("idle");
});

test("a summary that comes after the Stop changes nothing", async () => {
  // Two gates fix the order: asked opens when the summarizer is reached, and written holds its
  // answer back.
  const written = Promise.withResolvers<void>();
  const asked = Promise.withResolvers<void>();
  const { chat, sessionId, say, idle, lines } = await startWith(async function* () {
    asked.resolve();
    await written.promise;
    yield* says("They greeted each other.");
  });
  const outcome = chat.compact(sessionId).catch((error: Error) => error.message);
  await asked.promise;
  await chat.stop(sessionId);
  await say("Never mind");
  await idle();
  // Taken after a full new turn but before the old summary is let through, so any trace of it
  // would show as a difference.
  const before = await lines();
  written.resolve();
  // The outcome is a string only if compact rejected; a compaction that went through would give
  // undefined.
  expect(await outcome).toEqual(expect.any(String));
  expect(await lines()).toEqual(before);
  expect(before.join()).not.toContain("greeted");
});

test("an empty conversation has nothing to summarize", async () => {
  const started = await trialChat(() => []);
  const { chat, sessionId, status } = started;
  await expect(chat.compact(sessionId)).rejects.toThrow("There is nothing to compact yet.");
  // The status was set to running before the refusal, so it has to be put back.
  expect(await status()).toBe("idle");
});
