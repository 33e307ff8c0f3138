import type { ImagePart, Message, Part } from "@velmora/protocol/messages";
import type { ModelServer } from "@velmora/testkit/model-server/model-server";
import type { Rule } from "@velmora/testkit/model-server/script";
import type { ScriptedModel } from "@velmora/testkit/model-server/service";
import { expect, test } from "vitest";
import { madeMessage } from "../../sessions/made-message.ts";
import type { ChatRequest } from "../model-adapter.ts";
import { chatRequest, eventsOf, provider, trialDeps } from "../trial-provider.ts";
import { trialServer } from "../trial-server.ts";
import { createCopilotAdapter } from "./copilot-adapter.ts";
import { CopilotSignedOut } from "./copilot-auth.ts";

let server: ModelServer;

const hello: Rule = { reply: [{ text: "Hello" }] };
const session = { token: "t", baseUrl: "https://api.individual.githubcopilot.com", renewAt: 0 };

async function start(models: ScriptedModel[] = [{ id: "one" }], rules: Rule[] = [hello]) {
  server = await trialServer({ models, rules });
  const forced: boolean[] = [];
  const copilot = {
    credentials: async ({ force = false } = {}) => {
      forced.push(force);
      return session;
    },
  };
  const deps = { ...trialDeps, fetch: server.fetch, copilot };
  return { adapter: createCopilotAdapter(provider("copilot", ""), deps), forced };
}

const asked = (path: string) => server.log.filter((request) => request.path === path);
const entry = (entry: object) => ({ entry: { model_picker_enabled: false, ...entry } });

test("lists what the account may use", async () => {
  const limits = {
    max_context_window_tokens: 200_000,
    max_prompt_tokens: 128_000,
    max_output_tokens: 16_000,
  };
  const { adapter } = await start([
    {
      id: "big",
      name: "Big",
      thinking: ["low", "odd", "high"],
      entry: {
        capabilities: {
          limits,
          supports: { tool_calls: true, reasoning_effort: ["low", "odd", "high"] },
        },
      },
    },
    { id: "hidden", context: 64_000, vision: true, ...entry({ billing: { auto_discount: 0.1 } }) },
    { id: "no-tools", tools: false },
    { id: "off", ...entry({ policy: { state: "disabled" }, model_picker_enabled: true }) },
    { id: "odd", ...entry({ supported_endpoints: ["/v1/other"], model_picker_enabled: true }) },
  ]);
  expect(await adapter.listModels()).toMatchObject([
    { modelId: "big", displayName: "Big", contextLength: 144_000, effortLevels: ["low", "high"] },
    {
      modelId: "auto",
      displayName: "Copilot Auto",
      contextLength: 64_000,
      capabilities: { vision: true, reasoning: "effort" },
    },
  ]);
});

test("a restricted account gets what was enabled for it, behind the automatic choice", async () => {
  const { adapter } = await start([
    { id: "enabled", ...entry({}) },
    { id: "unset", ...entry({ policy: undefined }) },
  ]);
  expect((await adapter.listModels()).map(({ modelId }) => modelId)).toEqual(["auto", "enabled"]);
});

test("speaks each model's own format, and says whose turn it is", async () => {
  const { adapter } = await start([
    { id: "new" },
    { id: "gpt-old", entry: { supported_endpoints: ["/chat/completions"] } },
  ]);
  const image: ImagePart = { type: "image", mime: "image/png", blob: "dot" };
  const result: Part = { type: "tool_result", callId: "a", content: [image] };
  const ask = (more: Partial<ChatRequest>) => eventsOf(adapter.stream(chatRequest(more)));
  const queue = { owner: "session" };
  await ask({ model: "new", queue });
  await ask({ model: "gpt-old", queue: { ...queue, priority: "subagent" } });
  const call = { type: "tool_call", id: "a", name: "Look", input: {} } as const;
  const messages = [
    madeMessage("user", "Look"),
    madeMessage("assistant", [call]),
    madeMessage("tool", [result]),
  ];
  await ask({ model: "gpt-old", queue, messages });
  const sent = server.asked.map(({ path, headers }) => [
    path,
    headers["x-initiator"],
    headers["copilot-vision-request"],
  ]);
  expect(sent).toEqual([
    ["/responses", "user", undefined],
    ["/chat/completions", "agent", undefined],
    ["/chat/completions", "agent", "true"],
  ]);
  // The conversation is always the same one.
  await ask({ model: "new", queue: { owner: "another" } });
  const ids = server.asked.map(({ headers }) => headers["x-interaction-id"]);
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 0, 3]);
  server.assertClean();
  expect(server.asked[0]?.headers).toMatchObject({
    authorization: "Bearer t",
    "x-forwarded-host": "api.individual.githubcopilot.com",
    "copilot-integration-id": "vscode-chat",
  });
});

const auto = (messages: Message[], more: Partial<ChatRequest> = {}) =>
  chatRequest({ model: "auto", messages, ...more });

test("keeps a conversation on the model that Copilot picked", async () => {
  const { adapter } = await start();
  const words = [
    madeMessage("user", "First"),
    madeMessage("assistant", "Yes"),
    madeMessage("user", " Second "),
  ];
  const ask = (owner: string, effort: ChatRequest["effort"] = null) =>
    eventsOf(adapter.stream(auto(words, { queue: { owner }, effort })));
  await Promise.all([ask("a", "xhigh"), ask("a", "xhigh")]);
  await ask("a", "high");
  expect(asked("/auto").map(({ body }) => body)).toEqual([
    { prompt: "Second", tier: "intelligence" },
  ]);
  await ask("b");
  await ask("a");
  expect(asked("/auto")).toHaveLength(3);
  const [request] = server.asked;
  expect(request?.headers["copilot-session-token"]).toMatch(/^auto-/);
  expect(request?.body).toMatchObject({ model: "one" });
  expect(request?.body).not.toHaveProperty("reasoning_effort");

  // Only so many conversations are remembered.
  for (let count = 0; count < 100; count++) await ask(`other ${count}`);
  const before = asked("/auto").length;
  await ask("a", "high");
  expect(asked("/auto")).toHaveLength(before + 1);
});

test("answers with the usual model when Copilot can't pick one", async () => {
  const refuses: Rule = { match: { route: "/auto" }, reply: [{ fault: "error", status: 500 }] };
  const { adapter } = await start(
    [
      { id: "one", entry: { is_chat_fallback: false } },
      { id: "usual", entry: { is_chat_fallback: true } },
    ],
    [refuses, hello],
  );
  const reply = await eventsOf(adapter.stream(auto([madeMessage("user", "Hi")])));
  expect(reply.at(-1)).toMatchObject({ reason: "end" });
  expect(server.asked[0]?.body.model).toBe("usual");
  expect(server.asked[0]?.headers).not.toHaveProperty("copilot-session-token");
  await server.close();

  const without = await start([{ id: "one", entry: { is_chat_fallback: false } }], [refuses]);
  const failure = await eventsOf(without.adapter.stream(auto([madeMessage("user", "Hi")])));
  expect(failure).toMatchObject([{ reason: "error", error: { code: "provider_busy" } }]);
});

test("renews a refused token once, and says why there is none", async () => {
  const refuses: Rule = { match: { use: 1 }, reply: [{ fault: "bad-key" }] };
  const { adapter, forced } = await start([{ id: "one" }], [refuses, hello]);
  await adapter.listModels();
  const reply = await eventsOf(adapter.stream(chatRequest({ model: "one" })));
  expect(reply.at(-1)).toMatchObject({ reason: "end" });
  expect(forced).toEqual([false, false, true]);

  const credentials = () => Promise.reject(new CopilotSignedOut());
  const deps = { ...trialDeps, fetch: server.fetch, copilot: { credentials } };
  const signedOut = createCopilotAdapter(provider("copilot", ""), deps);
  const error = expect.stringContaining("Sign in with GitHub in Settings");
  expect(await signedOut.listModels()).toEqual([]);
  expect(await signedOut.health()).toMatchObject({ ok: false, error });
  expect(await eventsOf(signedOut.stream(chatRequest()))).toMatchObject([
    { reason: "error", error: { code: "provider_auth", message: error } },
  ]);
  const without = createCopilotAdapter(provider("copilot", ""), trialDeps);
  expect(await without.health()).toMatchObject({
    error: "GitHub Copilot is not available on this backend.",
  });
});
