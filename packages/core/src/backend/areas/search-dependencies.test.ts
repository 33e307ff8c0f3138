/*
 * Checks what web search and memory receive from the backend: filled-in keys, replaced addresses,
 * and judgements of a decision model. The first two tests store a secret, refer to it in the
 * settings and read the resulting config. The last replaces the decision service with one whose
 * certainty the test sets, then moves it across the thresholds and switches it off in two ways.
 */
import type { DecisionAnswer } from "@velmora/protocol/decisions";
import { expect, test } from "vitest";
import { trialSessions } from "../chat/trial-sessions.ts";
import { memoryDependencies } from "./memory-dependencies.ts";
import { searchDependencies } from "./search-dependencies.ts";

test("web search gets its key filled in, and the addresses that stand in for the engines", async () => {
  const env = { VELMORA_SEARCH_BASE: "http://127.0.0.1:9/try/" };
  const { services } = await trialSessions({ env });
  const { secrets, settings } = services;
  await secrets.set({ id: "brave", label: "Brave", kind: "api_key", value: "bsk-1234" });
  // Joined into one reference to the secret stored above; the config must show the secret's value
  // in its place.
  const webSearch = { provider: "brave", apiKey: "$" + "{secret:brave}" };
  await settings.set("global", ["capabilities", "webSearch"], webSearch);

  const { config, endpoints } = searchDependencies(services);
  expect(await config()).toEqual({ provider: "brave", apiKey: "bsk-1234" });
  // One base serves several engines, each under its own path, so a single local server can answer
  // for them.
  expect(endpoints).toMatchObject({
    duckduckgo: "http://127.0.0.1:9/try/ddg/html/",
    wikipedia: "http://127.0.0.1:9/try/wikipedia/w/api.php",
  });
  const { services: usual } = await trialSessions();
  // Without a base the property is missing altogether, so nothing overrides the usual addresses.
  expect(searchDependencies(usual)).not.toHaveProperty("endpoints");
});

test("a search key goes only to the service that it was entered for", async () => {
  const { services } = await trialSessions();
  const { secrets, settings } = services;
  await secrets.set({ id: "web-search-brave", label: "Brave", kind: "api_key", value: "bsk-1234" });
  const apiKey = "$" + "{secret:web-search-brave}";
  // Keeps the same key reference and changes only the provider, so a different outcome can come
  // from nothing else.
  const keyOf = async (provider: string) => {
    await settings.set("global", ["capabilities", "webSearch"], { provider, apiKey });
    return (await searchDependencies(services).config()).apiKey;
  };
  // The secret's id names brave, so tavily gets no key instead of somebody else's.
  expect(await keyOf("tavily")).toBeUndefined();
  expect(await keyOf("brave")).toBe("bsk-1234");
});

test("a decision model is asked only while it may help, and believed only when it is sure", async () => {
  const { services } = await trialSessions();
  const asked: unknown[] = [];
  let probability = 0;
  let isReady = true;
  // Found by the name of the question. They are functions, so each answer carries the probability
  // set last and not the one at the start.
  const answers: Record<string, () => DecisionAnswer> = {
    topic: () => ({
      type: "choice",
      name: "topic",
      choice: "dev",
      confidence: null,
      probabilities: [{ value: "dev", probability }],
    }),
    remember: () => ({ type: "yesno", name: "remember", probability }),
  };
  services.decisions.ready = () => isReady;
  // Notes each state it is asked about, which later shows whether a model was asked at all.
  services.decisions.ask = async (state, questions) => {
    asked.push(state);
    return { answers: questions.flatMap(({ name }) => answers[name]?.() ?? []), ms: 1 };
  };
  const { topic } = searchDependencies(services);
  const { worthRemembering } = memoryDependencies(services);
  // Puts one certainty to both helpers: the first result is the topic, the second whether to
  // remember.
  const judged = async (sure: number) => {
    probability = sure;
    const { signal } = new AbortController();
    return [await topic("node:test", signal), await worthRemembering("Hi!")];
  };
  // At 0.6 the topic is believed, but a yes to remembering is not yet sure enough and gives null,
  // meaning undecided.
  expect(await judged(0.6)).toEqual(["dev", null]);
  expect(await judged(0.15)).toEqual([null, null]);
  // A low probability is a sure no: 0.14 gives false where 0.15 still gave null. For the topic
  // both are simply too unsure.
  expect(await judged(0.14)).toEqual([null, false]);

  // Forgets the questions so far, so the last check covers just the two rounds in which no model
  // may be asked.
  asked.length = 0;
  isReady = false;
  expect(await judged(0.14)).toEqual([null, null]);
  // Ready again, so the setting alone must keep the helpers quiet in the next round.
  isReady = true;
  await services.settings.set("global", ["decisions", "helpers"], false);
  expect(await judged(0.14)).toEqual([null, null]);
  expect(asked).toEqual([]);
});
