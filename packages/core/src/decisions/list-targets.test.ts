/*
 * Checks which decision models are found on each kind of server, and in which order, without any
 * network. A table of canned answers stands in for the server, and each case compares model,
 * dialect and load address with what listTextProvider returns. Further tests cover the cap on
 * requests, a silent server, the fallbacks of listService, and ids that targetFor resolves without
 * a list.
 */
import type { DecisionServiceConfig } from "@velmora/protocol/decisions";
import { ProviderConfig } from "@velmora/protocol/settings";
import { expect, test } from "vitest";
import { targetFor } from "./decision-target.ts";
import { listService, listTextProvider } from "./list-targets.ts";

const HOME = "http://127.0.0.1:8080";

const made = (type: string, baseUrl: string) =>
  ProviderConfig.parse({ id: "own", type, name: "Ours", baseUrl });

/** A server with these answers; the rest of its addresses fail. */
function served(answers: Readonly<Record<string, unknown>>) {
  // Failed requests are recorded too, so a test can count every attempt.
  const asked: string[] = [];
  const getJson = async (url: string) => {
    asked.push(url);
    // The query is part of the key, so the OpenRouter case passes only if the filter is sent
    // exactly so. The body is ignored: "/api/show" gives each model the same answer.
    const { pathname, search } = new URL(url);
    if (!(pathname + search in answers)) throw new Error(`${url} answered 404`);
    return answers[pathname + search];
  };
  return { asked, getJson };
}

const named = (...names: string[]) => ({ data: names.map((id) => ({ id })) });
const loadUrl = `${HOME}/api/v1/models/load`;

// Each row has a name, the provider's type and address, the server's answers and the expected
// models. The order counts: "b/nimble" overtakes "a/clef" by rank, while "cold" and "warm" rank
// alike and stay as listed. LM Studio's "clef" is left out in spite of its name because its type
// is "llm", and "tevye" because a digit has to follow "tev".
test.each([
  ["OpenAI", "openai", "https://API.openai.com/v1", {}, [["gpt-6-luna", "openai-decisions"]]],
  ["OpenAI's API elsewhere", "openai", "https://ours.example", {}, []],
  [
    "OpenRouter",
    "openai-compatible",
    "https://openrouter.ai/api/v1/",
    { "/api/v1/models?output_modalities=decisions": named("a/clef", "b/nimble") },
    [
      ["b/nimble", "systemone"],
      ["a/clef", "systemone"],
    ],
  ],
  [
    "LM Studio",
    "openai-compatible",
    `${HOME}/v1`,
    {
      "/api/v1/models": {
        models: [
          { type: "llm", key: "clef" },
          { type: "decision", key: "cold", loaded_instances: [] },
          { type: "decision", key: "warm", loaded_instances: [{ id: "warm" }] },
        ],
      },
    },
    [
      ["cold", "openai-decisions", loadUrl],
      ["warm", "openai-decisions"],
    ],
  ],
  [
    "Ollama under another name",
    "openai-compatible",
    HOME,
    { "/api/tags": { models: [{ name: "odd", capabilities: ["decision"] }] } },
    [["odd", "systemone"]],
  ],
  [
    "a server that only lists names",
    "llamacpp",
    HOME,
    { "/v1/models": named("llama", "tevye", "tev1:latest", "clef", "clef", "org/Nimble-small") },
    [
      ["org/Nimble-small", "auto"],
      ["clef", "auto"],
      ["tev1:latest", "auto"],
    ],
  ],
])("the decision models of %s", async (_name, type, baseUrl, answers, expected) => {
  const targets = await listTextProvider(made(type, baseUrl), served(answers).getJson);
  // The load address is added only where there is one, so most expected entries have two parts.
  const found = targets.map(({ model, dialect, load }) => [
    model,
    dialect,
    ...(load ? [load] : []),
  ]);
  expect(found).toEqual(expected);
});

test("an older Ollama is asked about each model, but not about hundreds", async () => {
  // None of the 70 entries tells its capabilities, which is what forces a request for each model.
  const models = Array.from({ length: 70 }, (_, place) => ({ name: `m${place}` }));
  const { asked, getJson } = served({
    "/api/tags": { models },
    "/api/show": { capabilities: ["decision"] },
  });
  expect(await listTextProvider(made("ollama", HOME), getJson)).toHaveLength(60);
  // One request for the tags and 60 for single models. A 62nd would mean that the server was first
  // probed as LM Studio.
  expect(asked).toHaveLength(61);
});

test("a server that answers nothing has no list", async () => {
  // Each single failure is swallowed while the server is probed; the error comes only after the
  // last attempt.
  const list = listTextProvider(made("llamacpp", HOME), served({}).getJson);
  await expect(list).rejects.toThrow(`${HOME} didn’t answer`);
});

test("a service offers what was typed, else its own list, else what is known of its kind", async () => {
  const service: DecisionServiceConfig = {
    ...{ id: "s", name: "S", type: "systemone", baseUrl: "https://s.example", enabled: true },
    preset: "typesafe",
  };
  const lists = { "/v1/models": named("own") };
  // Gives the ids for some typed names and some server answers, so that the three calls below
  // differ only in these.
  const offered = async (typed: string[], answers: object) =>
    (await listService({ ...service, models: typed }, served({ ...answers }).getJson)).map(
      ({ source }) => source.id,
    );
  expect(await offered(["typed"], lists)).toEqual(["service:s:typed"]);
  expect(await offered([], lists)).toEqual(["service:s:own"]);
  // The request for the list fails here, so the name comes from the "typesafe" preset.
  expect(await offered([], {})).toEqual(["service:s:jev-latest"]);
});

test("an admin may name a model that no list has, of a provider that is there and on", () => {
  const text = [made("openai", "https://ours.example/v1")];
  const find = (id: string, enabled = true) =>
    targetFor(id, { text: text.map((one) => ({ ...one, enabled })), services: [] }, []);
  // Only the first two colons split the id, so the model keeps its ":latest", which is cut from
  // the label alone. The root loses its "/v1".
  expect(find("text:own:tev1:latest")).toMatchObject({
    source: { label: "tev1", provider: "Ours", local: false },
    ...{ model: "tev1:latest", root: "https://ours.example", dialect: "auto" },
  });
  // An id without a model, a provider that isn't there, and one that is switched off.
  expect([find("text:own"), find("text:gone:m"), find("text:own:m", false)]).toEqual([
    ...[null, null, null],
  ]);
});
