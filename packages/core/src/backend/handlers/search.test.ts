import { quietSideRequests } from "@velmora/testkit/model-server/script";
import { SearchEngines } from "@velmora/testkit/search-engines/search-engines";
import { expect, onTestFinished, test } from "vitest";
import { trialServer } from "../../providers/trial-server.ts";
import { trialBackend } from "./trial-backend.ts";

const WEB = ["one", "two", "three", "four"].map((name) => ({
  title: `Baking bread, part ${name}`,
  url: `https://${name}.example/bread`,
  text: "Flour, water and salt, as Wikipedia has it.",
}));

async function trialSearch() {
  const engines = await SearchEngines.start(WEB);
  onTestFinished(() => engines.close());
  const backend = await trialBackend({ env: { VELMORA_SEARCH_BASE: `${engines.url}/` } });
  return { ...backend, engines };
}

test("with one engine down, one that blocks and one that is slow, a model still finds pages", async () => {
  const server = await trialServer({
    rules: [
      ...quietSideRequests,
      { match: { last: "(via Bing · 4 results)" }, reply: [{ text: "With flour." }] },
      {
        match: { kind: "chat", use: 1 },
        reply: [{ call: "WebSearch", args: { query: "baking bread" } }],
      },
    ],
  });
  const { services, person, engines } = await trialSearch();
  Object.assign(engines.moods, { duckduckgo: "limits", brave: "fails", bing: 200 });
  const baseUrl = server.url("openai-compatible");
  const provider = { id: "local", type: "openai-compatible", name: "Our server", baseUrl };
  await services.settings.set("global", ["providers"], [provider]);
  await services.providers.syncWithSettings();

  const ada = await person("ada");
  const { id } = await ada.call("sessions.create", { mode: "chat", model: "local/scripted" });
  const parts = [{ type: "text" as const, text: "How do I bake bread?" }];
  await ada.call("chat.send", { sessionId: id, parts });
  while (services.chat.isRunning(id)) await services.chat.settle(id);

  expect(engines.names).toEqual(["duckduckgo", "brave", "bing"]);
  server.assertClean();
  const { messages } = await ada.call("sessions.subscribe", { id });
  expect(messages.at(-1)?.parts).toContainEqual({ type: "text", text: "With flour." });
  const { mode, engines: states } = await ada.call("search.status", {});
  expect(mode).toBe("auto");
  expect(states.map(({ id, state }) => `${id} ${state}`).slice(0, 4)).toEqual([
    "duckduckgo limited",
    "brave unknown",
    "bing ok",
    "bing-news unknown",
  ]);
});

test("admins try the search, and are told why it fails", async () => {
  const { person, engines } = await trialSearch();
  const [admin, other] = [await person("ada"), await person("bob")];
  const { results, engine } = await admin.call("search.test", {});
  expect(engine).toBe("DuckDuckGo");
  expect(results[0]).toEqual({ title: WEB[0]?.title, url: WEB[0]?.url });
  expect(results).toHaveLength(3);

  await expect(other.call("search.test", {})).rejects.toMatchObject({
    data: { code: "forbidden" },
  });
  await admin.call("settings.set", {
    path: ["capabilities", "webSearch"],
    value: { provider: "searxng", url: engines.url },
  });
  await expect(admin.call("search.test", {})).rejects.toMatchObject({
    data: { code: "search_failed" },
    message: "SearXNG answered HTTP 404.",
  });
  expect(await other.call("search.status", {})).toEqual({ mode: "searxng", engines: [] });
});
