/*
 * Runs two questions through a whole chat with the real Anthropic adapter, whose `fetch` is
 * answered by a scripted server. The second question meets a tool call, a dropped connection and a
 * refusal for length in turn, and the test then checks both the stored messages and the last
 * request sent.
 */
import { expect, test } from "vitest";
import { createAnthropicAdapter } from "../providers/anthropic/anthropic-adapter.ts";
import { provider, trialDeps } from "../providers/trial-provider.ts";
import { trialServer } from "../providers/trial-server.ts";
import { madeModel } from "./chat/made-model.ts";
import { scriptedServices } from "./scripted-services.ts";
import { trialChat } from "./trial-chat.ts";
import { echoTool } from "./turn/scripted-turn.ts";

test("a tool, a break in mid-sentence and a full window leave exactly the right messages", async () => {
  // 16 characters repeated 2,000 times make 32,000, a large share of the 20,000 context length
  // given to the model below.
  const aboutSoil = "Soil is ground. ".repeat(2_000);
  // `use` counts the requests whose last question matches, so the four "beans" rules play in
  // order: tool call, broken sentence, refusal, full answer.
  const server = await trialServer({
    rules: [
      { match: { kind: "summary" }, reply: [{ text: "They talked about soil." }] },
      { match: { last: "soil" }, reply: [{ text: aboutSoil }] },
      { match: { last: "beans", use: 1 }, reply: [{ call: "Echo", args: { text: "beans" } }] },
      { match: { last: "beans", use: 2 }, reply: [{ text: "Plant them i" }, { fault: "close" }] },
      { match: { last: "beans", use: 3 }, reply: [{ fault: "too-long" }] },
      { match: { last: "beans", use: 4 }, reply: [{ text: "Plant them in May." }] },
    ],
  });
  const { info } = madeModel(() => [], { modelId: "claude-sonnet-4-5", contextLength: 20_000 });
  const instance = provider("anthropic", "https://api.anthropic.com", { apiKey: "the-key" });
  const adapter = createAnthropicAdapter(instance, { ...trialDeps, fetch: server.fetch });
  // The empty script is never the one that replies, since `resolve` below hands out the adapter
  // instead.
  const chat = await trialChat(() => [], {
    agentTools: [echoTool],
    models: {
      ...scriptedServices.models,
      resolve: async () => ({ adapter, info }),
      firstAvailable: async () => info.ref,
    },
  });
  for (const question of ["Tell me about soil", "And beans?"]) {
    await chat.say(question);
    await chat.idle();
  }
  // The long answer stays stored, and the summary stands after it but before the question that was
  // being answered.
  expect(await chat.lines()).toEqual([
    "user text:Tell me about soil",
    `assistant text:${aboutSoil} (end)`,
    expect.stringMatching(/^user text:This conversation was compacted\..*about soil\./s),
    "user text:And beans?",
    "assistant call:Echo (tool_use)",
    'tool result:{"text":"beans"}',
    "assistant text:Plant them in May. (end)",
  ]);
  // Nothing that was given up on the way is left beside them.
  expect(await chat.repo.allMessages(chat.sessionId)).toHaveLength(7);
  expect(await chat.status()).toBe("idle");
  // The stored soil text must not be sent again: the final request carries the summary in its
  // place.
  expect(JSON.stringify(server.asked.at(-1)?.body)).not.toContain("Soil is ground.");
  server.assertClean();
});
