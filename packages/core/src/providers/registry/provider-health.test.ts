/*
 * Runs the registry's checks against a local model server, with a clock that moves when a test
 * says so. `start` sets up one provider and lets it be checked once; `lookAfter` then moves the
 * clock, rechecks and answers which paths were requested. Reading `trial.news()` empties it, so
 * each expectation covers what happened since the previous reading, and an extra call would change
 * the next one.
 */
import type { ModelServer } from "@velmora/testkit/model-server/model-server";
import type { Rule } from "@velmora/testkit/model-server/script";
import { beforeEach, expect, test } from "vitest";
import { trialDeps } from "../trial-provider.ts";
import { trialServer } from "../trial-server.ts";
import { type TrialRegistry, trialRegistry } from "./trial-registry.ts";

/**
 * The server reads this very array, so a model pushed during a test shows up in its next answer.
 */
const models = [{ id: "small" }];
let server: ModelServer;
let trial: TrialRegistry;
let loseNextAnswer: boolean;
beforeEach(() => {
  // Drops what an earlier test pushed and keeps "small".
  models.splice(1);
  loseNextAnswer = false;
});

/** Starts with one provider, which is checked. */
async function start(type: "ollama" | "openai-compatible", rules: Rule[] = [], impatientAtMs = 0) {
  server = await trialServer({ models, rules });
  const provider = { id: "p", type, name: "Server", baseUrl: server.url(type) };
  const flaky: typeof fetch = async (...request) => {
    if (!loseNextAnswer) return fetch(...request);
    // Reset before throwing, so that exactly one request fails and the next gets through.
    loseNextAnswer = false;
    throw new TypeError("fetch failed");
  };
  const adapterDeps = { ...trialDeps, fetch: flaky };
  trial = await trialRegistry({ providers: [provider] }, { adapterDeps });
  // Has to be set before the sync, since that first check is the one that meets a silent server.
  trial.clock.impatientAtMs = impatientAtMs;
  await trial.registry.syncWithSettings();
  expect(trial.news()).toEqual(["status", "models"]);
  return provider;
}

/** What the server was asked when so much time had passed. */
async function lookAfter(seconds: number, soon = false) {
  server.log.length = 0;
  trial.clock.pass(seconds * 1000);
  await trial.registry.recheck({ soon });
  return server.log.map(({ path }) => path);
}
const listed = async () =>
  (await trial.registry.listModels()).map(({ modelId, available }) => [modelId, available]);

test("a server that is up is asked little, and for its models only when they changed", async () => {
  await start("ollama");
  expect(await lookAfter(29)).toEqual([]);
  // 29 + 1 seconds reach the 30 after which a healthy server is due. The version and an unchanged
  // stamp are enough, so the models aren't read again.
  expect(await lookAfter(1)).toEqual(["/api/version", "/api/tags"]);
  // With `soon`, 10 seconds are enough.
  expect(await lookAfter(10, true)).toEqual(["/api/version", "/api/tags"]);
  // The clock is set back.
  expect(await lookAfter(-86_400)).toEqual(["/api/version", "/api/tags"]);
  expect(trial.news()).toEqual([]);

  models.push({ id: "new" });
  // The new model changes the stamp, so the quick look gives way to a full check. The model count
  // goes from 1 to 2, which makes the status news as well.
  expect(await lookAfter(30)).toContain("/api/show");
  expect(trial.news()).toEqual(["status", "models"]);
  expect(await listed()).toEqual([
    ["new", undefined],
    ["small", undefined],
  ]);
});

test("a server that goes down keeps its models, which can be used again once it is back", async () => {
  await start("ollama");
  // The lost answer only spoils the quick look. The full check that follows succeeds, so there is
  // no wait for a confirmation.
  loseNextAnswer = true;
  await lookAfter(30);
  expect(trial.news()).toEqual([]);
  expect(trial.clock.waits).toEqual([]);

  await server.close();
  await lookAfter(30);
  // Now the full check fails too, and is repeated once after 2000 ms before the server counts as
  // down.
  expect(trial.clock.waits).toEqual([2000]);
  expect(trial.news()).toEqual(["status", "models"]);
  expect(trial.registry.statusList()).toMatchObject([
    { providerId: "p", ok: false, error: expect.stringMatching(/^Nothing is listening at 127/) },
  ]);
  // A failed check brings no list of models, so the known ones stay and are marked as unavailable.
  expect(await listed()).toEqual([["small", false]]);
  // It may be the list that is wrong: the request itself will tell.
  await trial.registry.resolve("p/small");

  await server.listen();
  // A server that is down is due sooner than a healthy one: not after 3 seconds, but after 3 + 7 =
  // 10. It then gets a full check straight away, hence `/api/show`.
  expect(await lookAfter(3)).toEqual([]);
  expect(await lookAfter(7)).toContain("/api/show");
  expect(trial.news()).toEqual(["status", "models"]);
  expect(await listed()).toEqual([["small", undefined]]);
});

test("one lost answer doesn't take a server's models away", async () => {
  await start("openai-compatible");
  const seen: unknown[] = [];
  const { sleep } = trial.clock;
  // Looks at the list during the wait between the two checks. The failed finding isn't stored
  // until the second one is done, so the model still has to be available.
  trial.clock.sleep = async (ms) => {
    seen.push(...(await listed()));
    await sleep(ms);
  };
  loseNextAnswer = true;
  await lookAfter(30);
  expect(seen).toEqual([["small", undefined]]);
  expect(trial.news()).toEqual([]);
  expect(trial.registry.statusList()).toMatchObject([{ ok: true }]);
});

// The second request reads the models and falls under the 15 seconds of `DISCOVERY_TIMEOUT_MS`;
// the first has a shorter limit of its own.
test.each([
  [1, 6],
  [2, 15],
])("a server that falls silent at request %i is reported in a sentence", async (use, seconds) => {
  const silence: Rule = { match: { route: "/v1/models", use }, reply: [{ fault: "silence" }] };
  const { baseUrl } = await start("openai-compatible", [silence], seconds * 1000);
  const { port } = new URL(baseUrl);
  expect(trial.registry.statusList()[0]?.error).toBe(
    `No answer from 127.0.0.1:${port} within ${seconds} seconds. Check that the server is running and that this computer can reach it (firewall, address, port).`,
  );
});

test("only providers whose settings changed are checked, and removed ones are forgotten", async () => {
  const provider = await start("openai-compatible");
  server.log.length = 0;
  await trial.edit({ providers: [provider], models: { overrides: { "p/small": { order: 1 } } } });
  // The provider itself is the same, so nothing is requested, but the override still counts as
  // news for whoever shows the models.
  expect(server.log).toEqual([]);
  expect(trial.news()).toEqual(["status", "models"]);

  await trial.edit({ providers: [{ ...provider, headers: { "X-Team": "a" } }] });
  expect(server.log[0]?.headers).toMatchObject({ "x-team": "a" });
  expect(trial.news()).toEqual(["status", "models"]);

  await trial.edit({ providers: [{ ...provider, enabled: false }] });
  expect(await listed()).toEqual([]);
  // Empties the news of turning the provider off, so that the next expectation covers the removal
  // alone.
  trial.news();
  await trial.edit({ providers: [] });
  expect(trial.news()).toEqual(["status", "models"]);
  expect(trial.registry.statusList()).toEqual([]);
});

test("the watch looks only while somebody is there", async () => {
  await start("ollama");
  let isActive = false;
  const stop = trial.registry.watch(() => isActive);
  const checkedAt = trial.clock.now();
  server.log.length = 0;
  trial.clock.pass(60_000);
  // A minute is well past the 30 seconds, so only the inactive state can have held the check back.
  expect(trial.registry.statusList()[0]?.checkedAt).toBe(checkedAt);
  isActive = true;
  // Lets the watch run without moving the time, so the check is stamped exactly 60,000 ms after
  // the first. Nothing here can await it, hence the polling.
  trial.clock.pass(0);
  await expect.poll(() => trial.registry.statusList()[0]?.checkedAt).toBe(checkedAt + 60_000);
  stop();
});
