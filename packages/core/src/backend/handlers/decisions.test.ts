/*
 * Drives the decision handlers through a trial backend, with a trial server standing in for Ollama
 * and for a decision service. In the first two tests root makes the changes and ada asks for
 * decisions, so their rights can be told apart. The steps within a test build on each other: what
 * one call saves is what the next one reads, replaces or removes, so their order matters.
 */
import { expect, test, vi } from "vitest";
import { trialServer } from "../../providers/trial-server.ts";
import { trialBackend } from "./trial-backend.ts";

const questions = [
  {
    name: "topic",
    type: "choice" as const,
    instructions: "What is it about?",
    options: [{ value: "weather" }, { value: "sports" }],
  },
  { name: "sure", type: "yesno" as const, instructions: "Is it sure?" },
];
const state = "yes, the weather is fine";
/**
 * In the order of the questions, since toMatchObject compares arrays place by place.
 */
const answers = [
  { type: "choice", name: "topic", choice: "weather" },
  { type: "yesno", name: "sure", probability: 0.9 },
];

/** As Ollama tells it of a decision model. */
const decider = { id: "tev1:latest", entry: { capabilities: ["decision"] } };

test("a question is decided by a local model, until an admin turns decision models off", async () => {
  // The model called chat lists no decision capability, so the source expected below also shows
  // which of the two is picked.
  const server = await trialServer({ models: [decider, { id: "chat" }] });
  const { person, services } = await trialBackend({ surface: "web" });
  const [root, ada] = [await person("root"), await person("ada")];
  // Nothing can decide before a provider is saved, and the refusal names the settings page that
  // helps.
  const missing = { data: { code: "unavailable", fix: "settings/decisions" } };
  await expect(ada.call("decisions.decide", { state, questions })).rejects.toMatchObject(missing);

  const heard = ada.hear("decisions.changed");
  const baseUrl = server.url("ollama");
  const provider = { id: "gpu", type: "ollama", name: "GPU", baseUrl } as const;
  await root.call("providers.save", provider);
  const source = { id: "text:gpu:tev1:latest", label: "tev1", provider: "GPU", local: true };
  // The id joins "text", the provider's id and the model's id, which has a colon of its own. The
  // news may come after the save has returned, hence the wait for the latest event.
  await vi.waitFor(() => expect(heard.at(-1)?.source).toEqual(source));
  expect(await ada.call("decisions.decide", { state, questions })).toMatchObject({
    answers,
    source,
    model: "tev1:latest",
  });
  expect(server.log.at(-1)).toMatchObject({ path: "/v1/systemone", body: { keep_alive: "30m" } });
  server.assertClean();

  // Naming a source is refused to ada even though it is the one that just answered her.
  const named = { state, questions, source: source.id };
  await expect(ada.call("decisions.decide", named)).rejects.toMatchObject({
    data: { code: "forbidden" },
  });
  expect(await root.call("decisions.decide", named)).toMatchObject({ answers });

  expect(services.decisions.ready()).toBe(true);
  await root.call("settings.set", { path: ["decisions", "enabled"], value: false });
  expect(services.decisions.ready()).toBe(false);
  await expect(ada.call("decisions.decide", { state, questions })).rejects.toThrow(
    "Decision models are turned off on this server.",
  );
});

test("an admin tests, saves and removes a service, whose key goes with it", async () => {
  const server = await trialServer({ apiKey: "sk-right-key", models: [{ id: "s1" }] });
  const { person, services } = await trialBackend({ surface: "web" });
  const [root, ada] = [await person("root"), await person("ada")];
  // The draft's address ends in /v1/, and the saved one below is expected without it.
  const baseUrl = `${server.url("decision-service")}/v1/`;
  const draft = { name: "My Service!", type: "systemone", baseUrl } as const;

  // A failed test resolves with ok set to false and the service's own words, so the call doesn't
  // reject.
  const wrong = await root.call("decisions.testService", {
    ...draft,
    apiKey: "sk-wrong-key",
    models: ["s1"],
  });
  expect(wrong).toEqual({
    ok: false,
    models: ["s1"],
    error: "My Service! answered 401: Incorrect API key provided Check its key in Settings.",
  });
  // No models are named this time, so s1 has to come from the server.
  const withKey = { ...draft, apiKey: "sk-right-key" };
  expect(await root.call("decisions.testService", withKey)).toMatchObject({
    ok: true,
    models: ["s1"],
  });

  // "My Service!" becomes my-service, which the source id and the key's name are both built on.
  const source = { id: "service:my-service:s1", provider: "My Service!" };
  expect(await root.call("decisions.saveService", withKey)).toMatchObject({ source });
  const saved = () => services.settings.effective.decisions.services;
  expect(saved()).toEqual([
    expect.objectContaining({
      id: "my-service",
      baseUrl: server.url("decision-service"),
      apiKey: `\${secret:decision-my-service}`,
    }),
  ]);
  expect(await ada.call("decisions.decide", { state, questions })).toMatchObject({ answers });

  // Without an id the same draft is a second service. As my-service is taken, it gets
  // my-service-2.
  await root.call("decisions.saveService", draft);
  // With an id and no key, the test passes on the key that was saved before. The new name leaves
  // the id and the place in the list as they were.
  const renamed = { ...draft, id: "my-service", name: "Ours" };
  expect(await root.call("decisions.testService", renamed)).toMatchObject({ ok: true });
  await root.call("decisions.saveService", renamed);
  expect(saved().map(({ id, name }) => [id, name])).toEqual([
    ["my-service", "Ours"],
    ["my-service-2", "My Service!"],
  ]);

  // Chosen as the source first, so that the removal has a choice to clear.
  await root.call("settings.set", { path: ["decisions", "source"], value: source.id });
  await root.call("decisions.removeService", { id: "my-service" });
  expect(services.secrets.has("decision-my-service")).toBe(false);
  expect(services.settings.effective.decisions.source).toBeUndefined();
  await expect(root.call("decisions.removeService", { id: "my-service" })).rejects.toMatchObject({
    message: "That decision service is gone.",
    data: { code: "not_found" },
  });
});

test("a removed service's key stays while another setting uses it", async () => {
  const server = await trialServer();
  const { person, services } = await trialBackend();
  const root = await person("root");
  const baseUrl = server.url("decision-service");
  await root.call("decisions.saveService", {
    name: "One",
    type: "systemone",
    baseUrl,
    apiKey: "k",
  });
  const other = { id: "two", name: "Two", type: "openai-compatible", baseUrl, enabled: false };
  // The provider borrows the key of the service by its reference. It counts as a use although the
  // provider is turned off.
  const value = [{ ...other, apiKey: `\${secret:decision-one}` }];
  await root.call("settings.set", { path: ["providers"], value });
  await root.call("decisions.removeService", { id: "one" });
  expect(services.secrets.has("decision-one")).toBe(true);
});
