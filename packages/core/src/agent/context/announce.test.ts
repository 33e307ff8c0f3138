/*
 * Drives a trial chat through scripted replies and a clock that the test moves by hand, then reads
 * the context parts of the newest user message once the chat is idle.
 */
import { expect, test } from "vitest";
import { trialChat } from "../trial-chat.ts";
import { says } from "../turn/scripted-turn.ts";

const DAY = 24 * 60 * 60_000;

test("a new message begins with what changed, and has one such note however often it is retried", async () => {
  // `Date.UTC` counts months from zero, so 11 is December and the chat starts on Monday the 21st.
  let now = Date.UTC(2026, 11, 21);
  const { chat, repo, sessionId, say, idle } = await trialChat(() => says("Hello"), {
    now: () => now,
    timeZone: "UTC",
  });
  const notes = async () => {
    const { messages } = await repo.branch(sessionId);
    const parts = messages.findLast(({ role }) => role === "user")?.parts ?? [];
    return parts.flatMap((part) => (part.type === "context" ? [part.text] : []));
  };
  await say("Hi");
  await idle();
  now += DAY;
  const asked = await say("And today?");
  await idle();
  expect(await notes()).toEqual([expect.stringContaining("Tuesday, 2026-12-22")]);
  now += DAY;
  await chat.retry(sessionId, asked);
  await idle();
  // A list of exactly one entry shows that the retry replaced Tuesday's note.
  expect(await notes()).toEqual([expect.stringContaining("Wednesday, 2026-12-23")]);
  // Back on the day that the model knows, there is nothing to tell.
  now -= 2 * DAY;
  await chat.retry(sessionId, asked);
  await idle();
  expect((await notes()).join("")).toBe("");
});
