/*
 * Checks the way from a stored service to the form and back to a draft, and the faults found on
 * the way.
 */
import { DecisionServiceConfig } from "@velmora/protocol/decisions";
import { expect, test } from "vitest";
import {
  presetFor,
  serviceDraft,
  serviceFormFromConfig,
  validateServiceForm,
} from "./service-form.ts";

/**
 * No preset is called "gone", so this service also covers a preset that has left the list.
 */
const stored = DecisionServiceConfig.parse({
  id: "ours",
  name: "Ours",
  type: "openai-decisions",
  baseUrl: "https://decide.example",
  apiKey: "a reference to the stored key",
  preset: "gone",
});

test("an edited service keeps its id, format and key, and its address loses what is added later", () => {
  const form = serviceFormFromConfig(stored);
  expect(form.preset).toBe(presetFor({ preset: "custom" }));
  // The address loses its spaces, then the slash, then /v1. The models lose the blank entry and
  // the second "a". The key wasn't typed, so the draft has none.
  const edited = { ...form, address: " https://decide.example/v1/ ", models: "a, b,, a" };
  expect(serviceDraft(edited, stored)).toEqual({
    ...{ id: "ours", name: "Ours", type: "openai-decisions", preset: "gone" },
    baseUrl: "https://decide.example",
    models: ["a", "b"],
  });
});

test("each field says what is wrong with it", () => {
  const form = serviceFormFromConfig(stored);
  // One name more than the 50 allowed, joined by commas as a person would type them.
  const names = Array.from({ length: 51 }, (_, at) => `m${at}`).join();
  expect(Object.keys(validateServiceForm(form))).toEqual([]);
  const wrong = { ...form, name: " ", address: "ftp://decide.example", models: names };
  expect(Object.keys(validateServiceForm(wrong))).toEqual(["name", "address", "models"]);
});
