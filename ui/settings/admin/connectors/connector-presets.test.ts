/*
 * Checks how a preset turns into a connector entry and when a service can't be chosen. The first
 * test sends one set of form values through both ways of saving: once with a reference in place of
 * the token, once with the token itself. The second goes through a table of service, program
 * support and platform.
 */
import { expect, test } from "vitest";
import { connectorPreset, presetUnavailableReason } from "./connector-presets.ts";
import { ConnectorSecrets, referenceTo } from "./connector-secrets.ts";
import { personalPresetInput, presetConnectorEntry, uniqueName } from "./preset-connector.ts";

/**
 * Throws for an unknown id, so a misspelt one fails by name and the tests get a preset that can't
 * be undefined.
 */
const preset = (id: string) => {
  const found = connectorPreset(id);
  if (!found) throw new Error(`There is no service ${id}.`);
  return found;
};

test("a service added again gets a name and a secret of its own", () => {
  // Both names are taken, so the count goes on to 3, and the id of the secret below follows that
  // name.
  const name = uniqueName("home-assistant", new Set(["home-assistant", "home-assistant-2"]));
  const secrets = new ConnectorSecrets(name);
  const fields = { url: "http://10.0.0.5:8123//" };
  const values = { name, token: " abc ", fields, platform: undefined };
  expect(presetConnectorEntry(preset("home-assistant"), values, secrets)).toEqual({
    type: "http",
    url: "http://10.0.0.5:8123/api/mcp",
    headers: { Authorization: `Bearer ${referenceTo("mcp-home-assistant-3")}` },
    preset: "home-assistant",
  });
  expect(secrets.inputs).toMatchObject([{ kind: "token", value: "abc" }]);
  expect(personalPresetInput(preset("home-assistant"), values, false)).toMatchObject({
    headers: { Authorization: "Bearer abc" },
  });
});

test.each([
  [
    "brave-search",
    false,
    undefined,
    "Only in the desktop app: it runs a program on your computer.",
  ],
  ["brave-search", true, "linux", undefined],
  ["notion", false, undefined, undefined],
  ["roblox-studio", true, "linux", "Roblox Studio is only on macOS and Windows."],
  ["roblox-studio", true, "win32", undefined],
])("%s with programs %s on %s: %s", (id, programs, platform, reason) => {
  expect(presetUnavailableReason(preset(id), programs, platform)).toBe(reason);
});
