/*
 * Plays one conversation with tools through every adapter in a table and expects the same stored
 * messages from each. A scripted server stands in for the services: its `fetch` goes into the
 * adapter's dependencies, and its rules choose the replies. Two turns run over one stored session,
 * with a new user message and other instructions in between. Afterwards the last request is
 * searched for the signed thinking and the photo, which shows whether they survived storage and
 * each adapter's conversion.
 */
import { Message } from "@velmora/protocol/messages";
import type { ModelServer } from "@velmora/testkit/model-server/model-server";
import type { ScriptedModel } from "@velmora/testkit/model-server/service";
import { expect, test } from "vitest";
import { z } from "zod";
import { runTurn } from "../agent/turn/run-turn.ts";
import { outline, scriptedTurn } from "../agent/turn/scripted-turn.ts";
import { fromPeerRequest } from "../coop/peer-lane/from-peer-request.ts";
import { toPeerRequest } from "../coop/peer-lane/to-peer-request.ts";
import { newMessage } from "../sessions/new-message.ts";
import { createAnthropicAdapter } from "./anthropic/anthropic-adapter.ts";
import { createChatGptAdapter } from "./chatgpt/chatgpt-adapter.ts";
import { createCopilotAdapter } from "./copilot/copilot-adapter.ts";
import { createLlamaCppAdapter } from "./llamacpp/llamacpp-adapter.ts";
import { createMistralAdapter } from "./mistral/mistral-adapter.ts";
import type { AdapterDeps, BorrowedProvider, ModelAdapter } from "./model-adapter.ts";
import { createOllamaAdapter } from "./ollama/ollama-adapter.ts";
import { createOpenAIAdapter } from "./openai/openai-adapter.ts";
import { createOpenAICompatibleAdapter } from "./openai-compatible/openai-compatible-adapter.ts";
import { createSharedAdapter } from "./shared-adapter.ts";
import { provider, trialDeps } from "./trial-provider.ts";
import { trialServer } from "./trial-server.ts";

/**
 * Set anew by each test. It is still unset while the table below is built, so the rows read its
 * address only inside functions that run later.
 */
let server: ModelServer;

const apiKey = "the-key";

/**
 * One row of the table: the model to ask for and how to make its adapter. The adapter is a
 * function because it needs the dependencies of the running test.
 */
interface Service {
  readonly model: string;
  readonly adapter: (deps: AdapterDeps) => ModelAdapter;
  /** What the service tells of its models, where that matters. */
  readonly models?: ScriptedModel[];
  /** False for one that doesn't sign its thinking. */
  readonly signs?: false;
}

/**
 * Used by the direct rows and, as the sharer's side, by `shared`.
 */
const anthropic = (deps: AdapterDeps) =>
  createAnthropicAdapter(provider("anthropic", "https://api.anthropic.com", { apiKey }), deps);

/**
 * The keys become the names of the tests. A service stands here more than once where its models
 * are to be tried separately.
 */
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
    // This adapter takes its credentials from the dependencies and not from an API key in the
    // provider, so the provider's address stays empty.
    adapter: (deps) => {
      const credentials = { accessToken: "token", accountId: "a", installationId: "i" };
      const chatgpt = { credentials: async () => credentials, observe: () => {} };
      return createChatGptAdapter(provider("chatgpt", ""), { ...deps, chatgpt });
    },
  },
  OpenRouter: {
    model: "anthropic/claude-sonnet-4.5",
    adapter: compatible(() => "https://openrouter.ai/api/v1"),
  },
  "OpenCode's Claude": { model: "claude-opus-5-5", adapter: compatible(openCode) },
  "OpenCode's GPT": { model: "gpt-5.6-sol", adapter: compatible(openCode) },
  "OpenCode's open models": { model: "kimi-k2", adapter: compatible(openCode), signs: false },
  "GitHub Copilot": {
    model: "gpt-5.5",
    adapter: copilot,
    models: [{ id: "gpt-5.5" }],
  },
  "GitHub Copilot's older models": {
    model: "gpt-4.1",
    adapter: copilot,
    models: [{ id: "gpt-4.1", entry: { supported_endpoints: ["/chat/completions"] } }],
    signs: false,
  },
  "LM Studio": {
    model: "qwen3",
    adapter: compatible(() => server.url("lm-studio")),
    signs: false,
  },
  "llama.cpp": {
    model: "qwen3",
    adapter: (deps) =>
      createLlamaCppAdapter(provider("llamacpp", server.url("llama-server")), deps),
    signs: false,
  },
  Ollama: {
    model: "qwen3",
    adapter: (deps) => createOllamaAdapter(provider("ollama", server.url("ollama")), deps),
    models: [{ id: "qwen3", thinking: true }],
    signs: false,
  },
};

function openCode() {
  return "https://opencode.ai/inference/openai/v1";
}

/**
 * Takes the address as a function, since that of LM Studio is known only once the server runs. It
 * is called when the adapter is made, not when the table is.
 */
function compatible(baseUrl: () => string): Service["adapter"] {
  return (deps) =>
    createOpenAICompatibleAdapter(provider("openai-compatible", baseUrl(), { apiKey }), deps);
}

/**
 * The address comes with the session that `credentials` answers, so the provider itself has none.
 */
function copilot(deps: AdapterDeps): ModelAdapter {
  const session = { token: "t", baseUrl: "https://api.githubcopilot.com", renewAt: 0 };
  const access = { credentials: async () => session };
  return createCopilotAdapter(provider("copilot", ""), { ...deps, copilot: access });
}

/** As the request comes out of the sharer's side. */
function shared(deps: AdapterDeps): ModelAdapter {
  // Only the type and the stream of the inner adapter are needed; the link below puts the request
  // through the peer format before it reaches them.
  const { type, stream } = anthropic(deps);
  const link: BorrowedProvider = {
    terms: {},
    models: async () => [],
    // The request is turned into its peer form, its messages are parsed by the schema, and a chat
    // request is built from them again. The abort signal is handed over separately. A signature
    // lost on this way would be missing from the last request, which the test looks at.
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

/**
 * `trialDeps.readBlob` answers the blob's name as its bytes, so this photo's content is the word
 * "pixels", or `cGl4ZWxz` in Base64.
 */
const photo = { type: "image", mime: "image/png", blob: "pixels" } as const;

test.each(Object.entries(services))("%s goes on after each tool", async (_, service) => {
  // Each signature contains its own thought, so the test can tell which of them came back.
  const thinks = (text: string) => ({ thinking: text, signature: `signed ${text}` });
  const echo = (text: string) => ({ call: "Echo", args: { text } });
  // Each rule answers to what the conversation ended with. "Go on" leads to a call of Echo with
  // "one"; its result leads to the call with "two", and that result to the closing text. "Again"
  // starts a second, shorter chain.
  server = await trialServer({
    ...(service.models && { models: service.models }),
    rules: [
      { match: { last: "Go on" }, reply: [thinks("First"), echo("one")] },
      { match: { last: "one" }, reply: [thinks("Then"), echo("two")] },
      { match: { last: "two" }, reply: [{ text: "Both done." }] },
      { match: { last: "Again" }, reply: [thinks("Anew"), echo("three")] },
      { match: { last: "three" }, reply: [{ text: "Done again." }] },
    ],
  });
  // The stored session already begins with the user's "Go on". The adapter, model and system
  // prompt in these options are replaced for each turn below.
  const { options, stored, repo, sessionId } = await scriptedTurn([]);
  // Every turn makes a new adapter, so the second can't lean on anything that the first instance
  // kept: earlier thinking has to come from the stored messages.
  const turn = (instructions: string) =>
    runTurn({
      ...options,
      adapter: service.adapter({ ...trialDeps, fetch: server.fetch }),
      model: { ...options.model, modelId: service.model },
      system: [{ text: instructions }],
      effort: "high",
      // The history is read from the store whenever the turn prepares a request, so it includes
      // the calls and results saved so far.
      prepare: async () => ({ messages: await repo.history(sessionId), maxOutputTokens: 8000 }),
    });
  expect(await turn("You help.")).toMatchObject({ stopReason: "end", error: null });
  // Added only after the first turn has ended, so the second turn finds it at the end of the
  // history.
  await repo.appendMessage(
    newMessage(sessionId, { role: "user", parts: [{ type: "text", text: "Again" }, photo] }),
  );
  expect(await turn("You hurry.")).toMatchObject({ stopReason: "end", error: null });
  // Where a service signs a reply as a whole, that comes last, with no text.
  const outlines = (await stored()).map((message) => outline(message).replace(" thinking: ", " "));
  // Ten messages for every service: six from the first turn with its two calls, four from the
  // second with one call.
  expect(outlines).toEqual([
    "user text:Go on",
    "assistant thinking:First call:Echo (tool_use)",
    'tool result:{"text":"one"}',
    "assistant thinking:Then call:Echo (tool_use)",
    'tool result:{"text":"two"}',
    "assistant text:Both done. (end)",
    "user text:Again image",
    "assistant thinking:Anew call:Echo (tool_use)",
    'tool result:{"text":"three"}',
    "assistant text:Done again. (end)",
  ]);
  // The service gets its own thinking back, as it signed it.
  const last = server.asked.at(-1)?.text;
  // The last request carries the whole conversation, so the signatures of the first turn must be
  // in it as well as that of the second.
  if (service.signs !== false) {
    for (const thought of ["First", "Then", "Anew"]) expect(last).toContain(`signed ${thought}`);
  }
  // The photo came with "Again", before the last tool call, and must still be sent along after it.
  expect(last).toContain(btoa("pixels"));
  server.assertClean();
});
