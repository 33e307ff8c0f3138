/*
 * Checks which of three services gets the parameters of a returning browser. OpenRouter's sign-in
 * is really started, to get a state it knows, while the two connector services have their methods
 * replaced by ones with telling answers.
 */
import { expect, onTestFinished, test } from "vitest";
import { finishSignIn } from "./finish-sign-in.ts";
import { trialServices } from "./trial-services.ts";

test("a browser that comes back from a sign-in reaches whoever waits for it", async () => {
  const { services, end } = await trialServices({ surface: "web" });
  onTestFinished(end);
  const { openRouter, connectors, personalConnectors } = services;
  const draft = {
    id: "router",
    type: "openai-compatible",
    name: "OpenRouter",
    baseUrl: "https://openrouter.ai/api/v1",
    headers: {},
    enabled: true,
  } as const;
  const starter = { userId: "ada", browser: true, origin: "https://velmora.example" };
  const page = await openRouter.start(draft, starter);
  const state = new URL(page).searchParams.get("state") ?? "";

  const deps = {
    ...services,
    connectors: Object.assign(connectors, { finishSignIn: async () => "the system’s" }),
    personalConnectors: Object.assign(personalConnectors, {
      // Claims the state "own" alone; any other state that OpenRouter doesn't know has to fall
      // through to the system's connectors.
      owns: (params: URLSearchParams) => params.get("state") === "own",
      finishSignIn: async (_params: URLSearchParams, userId: string | null) => `${userId}’s own`,
    }),
  };
  const back = (from: string) =>
    finishSignIn(deps, new URLSearchParams({ state: from, code: "c" }), "bob");
  expect(await back("own")).toBe("bob’s own");
  expect(await back("other")).toBe("the system’s");
  // Ada started this sign-in, but the browser comes back as bob, so OpenRouter recognises the
  // state and still answers with a refusal.
  expect(await back(state)).toMatch(/^Finish connecting in the browser where you started it/);
});
