/*
 * Runs the ChatGPT adapter against a scripted model server, with credentials and usage observation
 * replaced by mocks. `start` stores the server in a shared variable and answers a new adapter, so
 * each test that needs one calls it before it looks at `server`. The tests check what was sent,
 * what the adapter makes of refusals, and which models it lists. The last test stands apart: it
 * drives the client version with a mocked fetch and explicit times.
 */
import type { ModelServer, ModelServerOptions } from "@velmora/testkit/model-server/model-server";
import { expect, test, vi } from "vitest";
import { chatRequest, eventsOf, provider, trialDeps } from "../trial-provider.ts";
import { trialServer } from "../trial-server.ts";
import { createChatGptAdapter } from "./chatgpt-adapter.ts";
import { ChatGptSignedOut, type PlanAccess } from "./chatgpt-auth.ts";
import { CodexClientVersion } from "./codex-client-version.ts";

let server: ModelServer;

async function start(options: ModelServerOptions = {}) {
  server = await trialServer({ rules: [{ reply: [{ text: "Hi" }] }], ...options });
  // A forced call answers another token, which lets a test see from the headers alone whether a
  // renewal was asked for.
  const credentials = vi.fn<PlanAccess["credentials"]>(async ({ force = false } = {}) => ({
    accessToken: force ? "renewed" : "token",
    accountId: "account",
    installationId: "installation",
  }));
  const chatgpt = { credentials, observe: vi.fn<PlanAccess["observe"]>() };
  const deps = { ...trialDeps, fetch: server.fetch, chatgpt };
  // The configured address is one that the adapter has to ignore, while the configured header must
  // still arrive.
  const instance = provider("chatgpt", "https://elsewhere.example", { headers: { "X-Own": "1" } });
  return { adapter: createChatGptAdapter(instance, deps), chatgpt };
}

const request = (model: string, system = "Be kind.") =>
  chatRequest({ model, system: [{ text: system }], temperature: 0.5, effort: "low" });

test("requests go to the plan's service in its own form", async () => {
  const { adapter, chatgpt } = await start({
    models: [{ id: "gpt-5.5" }, { id: "gpt-lite", entry: { use_responses_lite: true } }],
  });
  // The listing comes first because the adapter learns from it which models are lite. Without it,
  // gpt-lite would be sent as a model that takes parallel tool calls.
  await adapter.listModels();
  const prompts = [request("gpt-5.5"), request("gpt-lite"), request("gpt-5.5", "Hurry.")];
  // The fourth request, with an empty system text, only has to run to its end.
  for (const asked of [...prompts, request("gpt-5.5", "")]) {
    expect((await eventsOf(adapter.stream(asked))).at(-1)).toMatchObject({ reason: "end" });
  }
  server.assertClean();
  const [first, lite, other] = server.asked;
  const session = expect.stringMatching(/^[\da-f]{32}$/);
  expect(first?.headers).toMatchObject({
    authorization: "Bearer token",
    "chatgpt-account-id": "account",
    "x-codex-installation-id": "installation",
    "session-id": session,
    accept: "text/event-stream",
    originator: "velmora",
    "x-own": "1",
  });
  expect(first?.body).toMatchObject({
    prompt_cache_key: first?.headers["session-id"],
    parallel_tool_calls: true,
  });
  // The service finds a prompt that it knows by the session.
  expect(lite?.headers["session-id"]).toBe(first?.headers["session-id"]);
  // The same system text gives the same session even across models; "Hurry." in place of "Be
  // kind." gives another one.
  expect(other?.headers["session-id"]).not.toBe(first?.headers["session-id"]);
  expect(lite?.body.parallel_tool_calls).toBe(false);
  const observed = chatgpt.observe.mock.lastCall?.[0];
  expect(observed?.get("x-codex-primary-used-percent")).toBe("12");
});

test("a refused token is renewed once", async () => {
  const refused = [{ fault: "bad-key" }] as const;
  // The server refuses the renewed token as well, so exactly two requests prove that there is no
  // third try.
  const { adapter } = await start({ rules: [{ reply: refused }] });
  const [finish] = await eventsOf(adapter.stream(request("gpt-5.5")));
  expect(finish).toMatchObject({ error: { code: "provider_auth" } });
  const tokens = server.asked.map(({ headers }) => headers.authorization);
  expect(tokens).toEqual(["Bearer token", "Bearer renewed"]);
});

test("says that nobody is signed in", async () => {
  const { adapter, chatgpt } = await start();
  // The rejection is set after the adapter was built, which works because credentials are asked
  // for with each use.
  chatgpt.credentials.mockRejectedValue(new ChatGptSignedOut("Sign in first."));
  const [finish] = await eventsOf(adapter.stream(request("gpt-5.5")));
  const message = expect.stringContaining("Sign in first.");
  expect(finish).toMatchObject({ error: { code: "provider_auth", message } });
  expect(await adapter.listModels()).toEqual([]);
  expect(await adapter.health()).toMatchObject({ ok: false, error: "Sign in first." });
  expect(server.asked).toEqual([]);

  // `trialDeps` alone carries no `chatgpt`, so this takes the branch of the unavailable adapter.
  const without = createChatGptAdapter(provider("chatgpt", ""), trialDeps);
  const error = "This backend has no way to sign in with ChatGPT.";
  expect(await without.health()).toMatchObject({ ok: false, error });
  expect(await eventsOf(without.stream(request("gpt-5.5")))).toMatchObject([
    { type: "finish", error: { code: "provider_auth", message: error } },
  ]);
});

test("lists the account's models, else the usual ones", async () => {
  const hidden = { visibility: "hide" };
  const { adapter } = await start({
    models: [
      { id: "gpt-new", name: "New", context: 90_000, thinking: ["low", "high"] },
      { id: "gpt-secret", entry: hidden },
      { id: "gpt-5.5", entry: { priority: -1 } },
      { id: "gpt-last", entry: { priority: null } },
    ],
  });
  const listed = async () =>
    (await adapter.listModels()).map(({ modelId, source }) => `${modelId} ${source}`);
  // The priority of -1 puts gpt-5.5 first, the hidden model is left out, and a null priority sorts
  // last.
  expect(await listed()).toEqual(["gpt-5.5 catalog", "gpt-new detected", "gpt-last detected"]);
  expect((await adapter.listModels())[1]).toMatchObject({
    displayName: "New",
    contextLength: 90_000,
    maxOutput: 128_000,
    capabilities: { vision: true, pdf: false, reasoning: "effort" },
    effortLevels: ["low", "high"],
    tier: "full",
  });
  expect(await adapter.health()).toMatchObject({ ok: true, warnings: [] });

  const route = "/backend-api/codex/models";
  // A server error isn't a refusal of the account: the six usual models stand in, and health stays
  // ok with a warning.
  server.rules.replace([{ match: { route }, reply: [{ fault: "error", status: 500 }] }]);
  expect(await listed()).toHaveLength(6);
  expect((await listed())[0]).toBe("gpt-5.6-sol catalog");
  const warnings = [expect.stringMatching(/^The account's model list could not be read/)];
  expect(await adapter.health()).toMatchObject({ ok: true, warnings });

  // A refused key must not be covered by the usual models, so the list is empty and health fails.
  server.rules.replace([{ match: { route }, reply: [{ fault: "bad-key" }] }]);
  expect(await listed()).toEqual([]);
  expect(await adapter.health()).toMatchObject({ ok: false });
});

test("the version that is told follows the registry, which may be away", async () => {
  const clientVersion = new CodexClientVersion();
  const fetch = vi.fn<typeof globalThis.fetch>();
  const at = (version: string | null, minutes: number) => {
    // Clearing the calls makes a later "not called" speak of the latest read alone.
    fetch.mockClear();
    fetch.mockImplementation(async () => Response.json({ version }));
    return clientVersion.read(fetch, minutes * 60_000);
  };
  // "1.2" has only two parts and isn't taken, so the built-in version is told.
  expect(await at("1.2", 0)).toBe("0.162.1");
  expect(await at("1.2.3", 1)).toBe("1.2.3");
  // Minute 360 is 359 minutes after the good answer of minute 1, so the known version is still
  // told without a request.
  expect(await at("1.3.0", 360)).toBe("1.2.3");
  expect(fetch).not.toHaveBeenCalled();
  expect(await at(null, 361)).toBe("1.2.3");
  // After the null of minute 361 the old version holds at 365, four minutes on, and gives way at
  // 366, five minutes on.
  expect(await at("1.3.0", 365)).toBe("1.2.3");
  expect(await at("1.3.0", 366)).toBe("1.3.0");
});
