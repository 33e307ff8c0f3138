/*
 * Holds the same short conversation through each type of provider and expects the same outline
 * from all of them. A trial server plays the services: its `fetch` is handed to the backend,
 * services on this computer are reached by URL, and a scripted program stands in for the Claude
 * Code one. The first message leads to a call of a tool that doesn't exist, and the second shows
 * that the conversation goes on after it.
 */
import { SERVICES } from "@velmora/protocol/build";
import { installScriptedCli } from "@velmora/testkit/coding-cli/scripted-cli";
import { quietSideRequests } from "@velmora/testkit/model-server/script";
import type { ServiceName } from "@velmora/testkit/model-server/services";
import { expect, test, vi } from "vitest";
import { outline } from "../agent/turn/scripted-turn.ts";
import { trialServer } from "../providers/trial-server.ts";
import { trialFolder } from "../trial-folder.ts";
import { trialBackend } from "./handlers/trial-backend.ts";

// A program that has to start first takes its time while the whole suite runs.
vi.setConfig({ testTimeout: 60_000 });

const apiKey = "the-key";

/** As after a sign-in to both plans. */
const signIns = {
  "copilot-oauth": { githubToken: "ghu_1" },
  "chatgpt-oauth": { accessToken: "a", refreshToken: "r", accountId: "i", lastRefresh: Date.now() },
};

/** They differ from service to service. */
const HIDDEN: ReadonlySet<string> = new Set(["thinking", "context"]);

/** A service on this computer is only named. */
type Config = { readonly baseUrl: string; readonly apiKey?: string } | ServiceName;

/**
 * A row with an `apiKey` signs in with it. The plans find their tokens among the stored secrets,
 * and `claude-code` runs the scripted program instead.
 */
const services: [type: string, model: string, config: Config][] = [
  ["anthropic", "claude-sonnet-4-5", { baseUrl: SERVICES.anthropic.api, apiKey }],
  ["openai", "gpt-next", { baseUrl: SERVICES.openAi.api, apiKey }],
  ["mistral", "mistral-large-4", { baseUrl: SERVICES.mistral.api, apiKey }],
  ["mistral-vibe", "mistral-vibe-cli-latest", { baseUrl: SERVICES.mistral.api, apiKey }],
  ["chatgpt", "gpt-5.6-sol", { baseUrl: SERVICES.chatGpt.api }],
  ["copilot", "auto", { baseUrl: SERVICES.copilot.api }],
  ["claude-code", "claude-opus-4-5", { baseUrl: "claude-code://local" }],
  ["openai-compatible", "a/b", { baseUrl: SERVICES.openRouter.api, apiKey }],
  ["ollama", "qwen3", "ollama"],
  ["llamacpp", "qwen3", "llama-server"],
];

test.each(services)(
  "a provider of type %s holds a conversation with calls",
  async (type, model, config) => {
    // The last rule has no `match`, so it answers what the others leave: here the request that
    // carries the failed result of "Sing".
    const server = await trialServer({
      models: [{ id: model, context: 128_000, thinking: ["low", "high"] }],
      rules: [
        ...quietSideRequests,
        {
          match: { kind: "chat", last: "Do it", use: 1 },
          reply: [{ thinking: "Hm" }, { call: "Sing", args: { key: "C" } }],
        },
        { match: { last: "Thanks" }, reply: [{ text: "Welcome." }] },
        { reply: [{ text: "I can't." }] },
      ],
    });
    const folder = trialFolder();
    // Needs the running server, and must come before the backend, whose environment names the
    // program's path.
    const cli = await installScriptedCli(server, folder);
    const { services, person, errors } = await trialBackend({
      fetch: server.fetch,
      env: { PATH: process.env.PATH, VELMORA_CLAUDE_CODE_BIN: cli.path },
    });
    // Both sign-ins are stored for each row, whether its type uses them or not, and before the
    // providers are synced.
    for (const [id, tokens] of Object.entries(signIns)) {
      await services.secrets.set({ id, label: id, kind: "token", value: JSON.stringify(tokens) });
    }
    // A service on this computer gets its address only now, since the server's URL isn't known
    // when the table is written.
    const address = typeof config === "string" ? { baseUrl: server.url(config) } : config;
    const provider = { id: "p", type, name: "Service", ...address };
    await services.settings.set("global", ["providers"], [provider]);
    await services.providers.syncWithSettings();

    const ada = await person("ada");
    const { id } = await ada.call("sessions.create", { mode: "chat", model: `p/${model}` });
    // The second message waits until the first has been answered, because the rules go by the last
    // message.
    for (const text of ["Do it", "Thanks"]) {
      await ada.call("chat.send", { sessionId: id, parts: [{ type: "text", text }] });
      while (services.chat.isRunning(id)) await services.chat.settle(id);
    }
    const { messages } = await ada.call("sessions.subscribe", { id });
    const told = messages.map(({ parts, ...message }) =>
      outline({ ...message, parts: parts.filter(({ type }) => !HIDDEN.has(type)) }),
    );
    // The unknown tool doesn't end the turn: its error goes back to the model as a result, and the
    // model answers with text.
    expect(told).toEqual([
      "user text:Do it",
      "assistant call:Sing (tool_use)",
      'tool result:Unknown tool "Sing".',
      "assistant text:I can't. (end)",
      "user text:Thanks",
      "assistant text:Welcome. (end)",
    ]);
    expect(errors).toEqual([]);
    server.assertClean();
  },
);
