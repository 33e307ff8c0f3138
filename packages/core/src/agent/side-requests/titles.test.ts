/*
 * Checks how titles are cleaned and how an untitled conversation gets its name: once, from a model
 * if one answers, else from the first message, and without overwriting a name given in the
 * meantime.
 */
import { expect, test, vi } from "vitest";
import type { ChatServiceDeps } from "../ports.ts";
import { type Answer, scriptedTools } from "../scripted-chat.ts";
import { scriptedServices } from "../scripted-services.ts";
import { trialChat } from "../trial-chat.ts";
import { fails, says } from "../turn/scripted-turn.ts";
import { sanitizeTitle } from "./titles.ts";

// The ellipsis is one character that the cleaning doesn't strip, so it survives. In the last case
// "word " is five characters, so the cut at 80 leaves 16 of them with the final space.
test.each([
  ["# “Plan a trip.”", "Plan a trip"],
  ["\n\n**Bold**\nmore", "Bold"],
  ["„Reise nach Rom“", "Reise nach Rom"],
  ["…", "…"],
  ["word ".repeat(30), "word ".repeat(16)],
])("%j as a title", (text, title) => {
  expect(sanitizeTitle(text)).toBe(title);
});

/** The title that an untitled conversation has after two messages. */
async function titleBy(naming: Answer, more: Partial<ChatServiceDeps> = {}) {
  // Counts naming requests alone, so a test can tell a failed request from one that was never
  // made.
  let asked = 0;
  const browserChanged = vi.fn(async () => {});
  const trial = await trialChat(
    (request) => {
      const isNaming = JSON.stringify(request.messages).includes("First message:");
      if (!isNaming) return says("Sure");
      asked++;
      return naming(request);
    },
    { tools: { ...scriptedTools([]), browserChanged }, ...more },
  );
  const { repo, sessionId, say, idle, heard, told } = trial;
  // The empty title is what marks a conversation as untitled.
  await repo.update(sessionId, { title: "" });
  for (const text of ["Can you plan a trip to Rome?", "And back"]) {
    await say(text);
    await idle();
    await heard("title");
  }
  // The second turn finds a title in place and must not bring another.
  expect(told("title")).toHaveLength(1);
  expect(browserChanged).toHaveBeenCalledExactlyOnceWith(sessionId, "renamed");
  return { title: (await repo.getRow(sessionId))?.title, asked };
}

test("an untitled conversation is named once, by its first message if no model can", async () => {
  expect(await titleBy(() => says("“Trip to Rome.”"))).toEqual({ title: "Trip to Rome", asked: 1 });
  // The first six of the message's seven words.
  const ownWords = "Can you plan a trip to";
  expect(await titleBy(() => [fails("provider_error")])).toEqual({ title: ownWords, asked: 1 });
  const limit = { code: "limit_reached", message: "No tokens left.", retryable: false };
  const limits = { ...scriptedServices.limits, check: async () => limit };
  // With the limit reached no request goes out, yet the conversation still gets a name.
  expect(await titleBy(() => says("Rome"), { limits })).toEqual({ title: ownWords, asked: 0 });
});

test("a title that the person gives meanwhile stays", async () => {
  const naming = Promise.withResolvers<void>();
  const { repo, sessionId, say, idle, told } = await trialChat(async function* (request) {
    if (request.tools || !JSON.stringify(request.messages).includes("First message:")) {
      return yield* says("Sure");
    }
    // Holds the model's answer back until the person has named the conversation.
    await naming.promise;
    yield* says("Rome");
  });
  await repo.update(sessionId, { title: "" });
  await say("Plan a trip");
  await idle();
  await repo.update(sessionId, { title: "Mine" });
  naming.resolve();
  // A dropped title sends no event to wait for, so a short pause gives the late answer time to be
  // handled.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect((await repo.getRow(sessionId))?.title).toBe("Mine");
  expect(told("title")).toEqual([]);
});
