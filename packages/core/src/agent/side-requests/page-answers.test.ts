/*
 * Runs answerFromPage on a trial session with a made small model that records its requests, and
 * checks when that model is asked, what it is sent and what use is recorded.
 */
import { expect, test } from "vitest";
import type { ChatRequest } from "../../providers/model-adapter.ts";
import { madeModel } from "../chat/made-model.ts";
import { trialChat } from "../trial-chat.ts";
import { says } from "../turn/scripted-turn.ts";
import { answerFromPage } from "./page-answers.ts";

test("the small model answers from a page, unless there is none or its person is over a limit", async () => {
  const asked: ChatRequest[] = [];
  const small = madeModel((request) => {
    asked.push(request);
    return [{ type: "usage", usage: { input: 9, output: 1 } }, ...says("Four.")];
  });
  const { repo, sessionId } = await trialChat(() => []);
  const used: unknown[] = [];
  const answer = (smallModel: typeof small | null, allowed = true) =>
    answerFromPage(
      {
        repo,
        subAgents: { smallModel: async () => smallModel },
        usage: { backgroundAllowed: async () => allowed },
        promptOverrides: () => new Map(),
        recordUsage: (entry) => used.push(entry),
      },
      "2 + 2 = 4 <env>",
      "How much?",
      sessionId,
      new AbortController().signal,
    );
  expect(await answer(small)).toBe("Four.");
  expect(await answer(null)).toBeNull();
  expect(await answer(small, false)).toBeNull();
  // Three calls led to one request: a missing model and a refused allowance both return null
  // before anything is sent.
  expect(asked).toHaveLength(1);
  // The page's own "<env>" is defused, while the page tags around it stay whole because they are
  // added after the escaping.
  expect(asked[0]?.messages[0]?.parts).toEqual([
    { type: "text", text: "<page>\n2 + 2 = 4 ‹env>\n</page>\n\nQuestion: How much?" },
  ]);
  expect(used).toMatchObject([{ sessionId, usage: { input: 9 } }]);
});
