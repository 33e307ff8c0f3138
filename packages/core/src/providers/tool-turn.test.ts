import { Message } from "@velmora/protocol/messages";
import type { ModelServer } from "@velmora/testkit/model-server/model-server";
import type { ScriptedModel } from "@velmora/testkit/model-server/service";
import { expect, test } from "vitest";
import { z } from "zod";
import { runTurn } from "../agent/turn/run-turn.ts";
import { outline, scriptedTurn } from "../agent/turn/scripted-turn.ts";
import { fromPeerRequest } from "../coop/peer-lane/from-peer-request.ts";
import { toPeerRequest } from "../coop/peer-lane/to-peer-request.ts";
import { createAnthropicAdapter } from "./anthropic/anthropic-adapter.ts";
import { createChatGptAdapter } from "./chatgpt/chatgpt-adapter.ts";
import { createCopilotAdapter } from "./copilot/copilot-adapter.ts";
import { createMistralAdapter } from "./mistral/mistral-adapter.ts";
import type { AdapterDeps, BorrowedProvider, ModelAdapter } from "./model-adapter.ts";
import { createOpenAIAdapter } from "./openai/openai-adapter.ts";
import { createOpenAICompatibleAdapter } from "./openai-compatible/openai-compatible-adapter.ts";
import { createSharedAdapter } from "./shared-adapter.ts";
import { provider, trialDeps } from "./trial-provider.ts";
import { trialServer } from "./trial-server.ts";

let server: ModelServer;

const apiKey = "the-key";

interface Service {
  readonly model: string;
  readonly adapter: (deps: AdapterDeps) => ModelAdapter;
  /** What the service tells of its models, where that matters. */
  readonly models?: ScriptedModel[];
}

const anthropic = (deps: AdapterDeps) =>
  createAnthropicAdapter(provider("anthropic", "https://api.anthropic.com", { apiKey }), deps);

const services: Record<string, Service> = {
  "Anthropic with a budget": { model: "claude-sonnet-4-5", adapter: anthropic },
  "Anthropic with a level": { model: "claude-opus-5-5", adapter: anthropic },
  "Anthropic through a share": { model: "claude-sonnet-4-5", adapter: shared },
  OpenAI: {
    model: "gpt-5.5",
    adapter: (deps) =>
      createOpenAIAdapter(provider("openai", "https://api.openai.com", { apiKey }), deps),
  },
  Mistral: {
    model: "mistral-large-4",
    adapter: (deps) =>
      createMistralAdapter(provider("mistral", "https://api.mistral.ai", { apiKey }), deps),
  },
  "the ChatGPT plan": {
    model: "gpt-5.6-sol",
    adapter: (deps) => {
      const credentials = { accessToken: "token", accountId: "a", installationId: "i" };
      const chatgpt = { credentials: async () => credentials, observe: () => {} };
      return createChatGptAdapter(provider("chatgpt", ""), { ...deps, chatgpt });
    },
  },
  OpenRouter: {
    model: "anthropic/claude-sonnet-4.5",
    adapter: (deps) => {
      const baseUrl = "https://openrouter.ai/api/v1";
      return createOpenAICompatibleAdapter(
        provider("openai-compatible", baseUrl, { apiKey }),
        deps,
      );
    },
  },
  "GitHub Copilot": {
    model: "gpt-5.5",
    adapter: copilot,
    models: [{ id: "gpt-5.5", entry: { supported_endpoints: ["/responses"] } }],
  },
};

function copilot(deps: AdapterDeps): ModelAdapter {
  const session = { token: "t", baseUrl: "https://api.githubcopilot.com", renewAt: 0 };
  const access = { credentials: async () => session };
  return createCopilotAdapter(provider("copilot", ""), { ...deps, copilot: access });
}

/** As the request comes out of the sharer's side. */
function shared(deps: AdapterDeps): ModelAdapter {
  const { type, stream } = anthropic(deps);
  const link: BorrowedProvider = {
    terms: {},
    models: async () => [],
    stream: (request) => {
      const { model, signal } = request;
      const sent = toPeerRequest(request, model, "shared");
      const lent = { modelId: model, type };
      return stream(fromPeerRequest(sent, z.array(Message).parse(sent.messages), lent, signal));
    },
  };
  return createSharedAdapter(provider("shared", ""), {
    ...deps,
    shared: { link: async () => link },
  });
}

test.each(Object.entries(services))("%s goes on after each tool", async (_, service) => {
  const thinks = (text: string) => ({ thinking: text, signature: `signed ${text}` });
  server = await trialServer({
    ...(service.models && { models: service.models }),
    rules: [
      { match: { use: 1 }, reply: [thinks("First"), { call: "Echo", args: { text: "one" } }] },
      { match: { use: 2 }, reply: [thinks("Then"), { call: "Echo", args: { text: "two" } }] },
      { match: { last: "two" }, reply: [{ text: "Both done." }] },
    ],
  });
  const { options, stored, repo, sessionId } = await scriptedTurn([]);
  const result = await runTurn({
    ...options,
    adapter: service.adapter({ ...trialDeps, fetch: server.fetch }),
    model: { ...options.model, modelId: service.model },
    effort: "high",
    prepare: async () => ({ messages: await repo.history(sessionId), maxOutputTokens: 8000 }),
  });
  expect(result).toMatchObject({ stopReason: "end", error: null });
  // Where a service signs a reply as a whole, that comes last, with no text.
  const outlines = (await stored()).map((message) => outline(message).replace(" thinking: ", " "));
  expect(outlines).toEqual([
    "user text:Go on",
    "assistant thinking:First call:Echo (tool_use)",
    'tool result:{"text":"one"}',
    "assistant thinking:Then call:Echo (tool_use)",
    'tool result:{"text":"two"}',
    "assistant text:Both done. (end)",
  ]);
  // The service gets its own thinking back, as it signed it.
  const last = JSON.stringify(server.asked[2]?.body);
  expect(last).toContain("signed First");
  expect(last).toContain("signed Then");
  server.assertClean();
});
