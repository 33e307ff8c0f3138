/*
 * Pins how labels become ids and how setting paths become names of places, both without rendering
 * anything.
 */
import { expect, test } from "vitest";
import { newSecretId } from "./secret-id.ts";
import { secretUseLabels } from "./secret-use-labels.ts";

test.each([
  ["My OpenAI key!", "my-openai-key-2"],
  ["★", "secret"],
  ["OIDC office", "secret-oidc-office"],
  ["Provider shares", "secret-provider-shares"],
  ["GitHub user token", "secret-github-user-token"],
  ["x".repeat(80), `${"x".repeat(60)}-2`],
])("%s becomes %s", (label, id) => {
  // The 80 x's show the cut: their slug has to equal the 64 that are taken, and the suffix then
  // follows the first 60.
  expect(newSecretId(label, new Set(["my-openai-key", "x".repeat(64)]))).toBe(id);
});

test("places that use a secret go by their names, once each", () => {
  const paths = [
    ...["mcpServers.github.headers.Authorization", "mcpServers.github.env.TOKEN"],
    ...["providers.mine", "providers.gone", "capabilities.webSearch.apiKey", "imageProviders.x"],
  ];
  // Both github paths collapse into one label, and a provider that isn't listed goes by its id.
  expect(secretUseLabels(paths, [{ id: "mine", name: "Mine" }])).toEqual([
    ...["Connector github", "Provider Mine", "Provider gone", "Web search", "imageProviders.x"],
  ]);
});
