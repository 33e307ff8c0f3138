/*
 * Pins that a provider's address alone leads back to its preset.
 */
import { expect, test } from "vitest";
import { presetOf } from "./provider-presets.ts";

test.each([
  ["https://openrouter.ai/api/v1", "openrouter"],
  ["http://www.OpenRouter.ai:8443", "openrouter"],
  ["https://opencode.ai/inference/openai/v1", "opencode-zen"],
  ["https://eu.openrouter.ai/api/v1", undefined],
  ["openrouter.ai", undefined],
])("the address %j belongs to the preset %j", (address, id) => {
  expect(presetOf(address)).toBe(id);
});
