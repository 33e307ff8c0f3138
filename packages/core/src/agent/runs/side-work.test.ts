/*
 * Checks how text is trimmed to a title, and that a conversation is named once.
 */
import { expect, test } from "vitest";
import { trialChat } from "../trial-chat.ts";
import { says } from "../turn/scripted-turn.ts";
import { sanitizeTitle } from "./side-work.ts";

// In the last case 80 characters hold 16 times "word ", five each. The final space stays, since
// trimming comes before the cut.
test.each([
  ["# “Plan a trip.”", "Plan a trip"],
  ["\n\n**Bold**\nmore", "Bold"],
  ["…", "…"],
  ["word ".repeat(30), "word ".repeat(16)],
])("%j as a title", (text, title) => {
  expect(sanitizeTitle(text)).toBe(title);
});

test("an untitled conversation is named after its first words, once", async () => {
  const { repo, sessionId, say, idle, told } = await trialChat(() => says("Sure"));
  await repo.update(sessionId, { title: "" });
  for (const text of ["Can you plan a trip to Rome?", "And back"]) {
    await say(text);
    await idle();
  }
  expect((await repo.getRow(sessionId))?.title).toBe("Can you plan a trip to");
  expect(told("title")).toHaveLength(1);
});
