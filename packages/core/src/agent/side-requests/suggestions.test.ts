/*
 * Checks how a model's answer is cleaned into a suggestion, and how a guess fares when turns start
 * while it is still being worked out.
 */
import { expect, test } from "vitest";
import type { ChatRequest } from "../../providers/model-adapter.ts";
import { scriptedServices } from "../scripted-services.ts";
import { trialChat } from "../trial-chat.ts";
import { says } from "../turn/scripted-turn.ts";
import { sanitizeSuggestion } from "./suggestions.ts";

// The last cases mark the edges: 120 characters pass, 121 are refused rather than cut, and bare
// quotes leave nothing.
test.each([
  ["“Run the tests”", "Run the tests"],
  ["\n 'Yes, commit it' \nBecause", "Yes, commit it"],
  ["NONE.", null],
  ["`none`", null],
  ["x".repeat(120), "x".repeat(120)],
  ["x".repeat(121), null],
  ['""', null],
])("%j as a suggestion", (answer, suggestion) => {
  expect(sanitizeSuggestion(answer)).toBe(suggestion);
});

/**
 * Tells a guess from a turn by the heading that suggestions.ts writes, so the two texts must
 * change together.
 */
const isGuess = ({ messages }: ChatRequest) =>
  JSON.stringify(messages).includes("The person's messages so far, oldest first:");

test("a guess of the next message stands until a turn starts, and one that is late never shows", async () => {
  const slow = Promise.withResolvers<void>();
  const aborted: boolean[] = [];
  const { chat, repo, sessionId, say, idle, heard, told } = await trialChat(
    async function* (request) {
      if (!isGuess(request)) return yield* says("Done");
      expect(JSON.stringify(request.messages)).toContain("- Build it");
      // The first guess answers at once, and later ones hang until the test lets them go.
      if (aborted.length > 0) await slow.promise;
      aborted.push(request.signal.aborted);
      yield* says("Run the tests");
    },
    { person: scriptedServices.person },
  );
  await say("Hello");
  await idle();
  expect(aborted).toEqual([]);

  // Only work in a folder gets suggestions.
  await repo.update(sessionId, { workspaceId: "shop" });
  await say("Build it");
  await idle();
  await heard("suggestion");
  expect((await chat.snapshot(sessionId)).suggestion).toBe("Run the tests");
  for (const text of ["Run the tests", "And commit"]) {
    await say(text);
    await idle();
  }
  expect(told("suggestion").map(({ text }) => text)).toEqual(["Run the tests", null]);
  slow.resolve();
  await heard("suggestion", 3);
  expect(told("suggestion")).toHaveLength(3);
  // The second guess was aborted when "And commit" started a turn. The third had no turn after it,
  // so its text still arrives as the third event.
  expect(aborted).toEqual([false, true, false]);
});
