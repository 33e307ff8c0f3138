/*
 * Pins down the forms that ids, model refs, plan names and figures may take, mostly with values
 * just inside and just outside each limit. Refs and personal ids go through a round trip, built by
 * one function and read back by another. The schema tests use `safeParse`, so a refusal comes back
 * as a value to inspect and not as an exception.
 */
import { expect, test } from "vitest";
import {
  chatGptPlanLabel,
  isPersonalProviderId,
  ModelInfo,
  modelRef,
  newPersonalProviderId,
  PersonalProviderId,
  PlanUsage,
  ProviderId,
  parseModelRef,
} from "./models.ts";

test("a model ref splits at its first slash", () => {
  expect(parseModelRef(modelRef("router", "maker/model/v2"))).toEqual({
    providerId: "router",
    modelId: "maker/model/v2",
  });
  // `indexOf` gives -1 for the first two, 0 for "/model", and 6, the last index, for "router/";
  // each leaves one side empty or missing.
  for (const ref of ["", "model", "/model", "router/"]) expect(parseModelRef(ref)).toBeNull();
});

test("provider ids", () => {
  const message = "lowercase letters, digits and dashes";
  for (const id of ["a", "7", "my-server", "x".repeat(48)]) {
    expect(ProviderId.safeParse(id).success, id).toBe(true);
  }
  // One leading character and up to 47 more make 48 the longest. The newline case holds because
  // `$` without the `m` flag matches only at the very end.
  for (const id of ["", "-a", "Ab", "a_b", "x".repeat(49), "a\n"]) {
    expect(ProviderId.safeParse(id).error?.issues[0]?.message, id).toBe(message);
  }
});

test("personal provider ids are told by their form", () => {
  const ids = new Set(Array.from({ length: 50 }, newPersonalProviderId));
  expect(ids.size).toBe(50);
  for (const id of ids) expect(PersonalProviderId.parse(id)).toBe(id);
  for (const id of ["u-123456789", "u-12345678901", "u-123456789A", "xu-1234567890"]) {
    expect(isPersonalProviderId(id), id).toBe(false);
  }
});

// "pro_300" and "pro-100x" miss the numbered pattern, so only their first letter is raised and the
// separator stays.
test.each([
  ["PRO", "Pro 200"],
  ["ProLite", "Pro 100"],
  ["pro_max", "Pro 500"],
  ["pro-500", "Pro 500"],
  ["pro100", "Pro 100"],
  ["pro_300", "Pro_300"],
  ["pro-100x", "Pro-100x"],
  ["team", "Team"],
  ["", ""],
])("the ChatGPT plan %j is called %j", (plan, label) => {
  expect(chatGptPlanLabel(plan)).toBe(label);
});

test("a model's figures are checked", () => {
  const model = {
    ref: "local/small",
    providerId: "local",
    modelId: "small",
    displayName: "Small",
    contextLength: 8192,
    maxOutput: 1024,
    capabilities: { tools: "none", vision: false, pdf: false, reasoning: "none", caching: false },
    tier: "compact",
    source: "default",
    hidden: false,
    favorite: false,
    order: 1000,
  };
  expect(ModelInfo.parse({ ...model, unknown: 1 })).toEqual(model);
  // Each entry is spread over the valid model, so it alone can cause the refusal.
  for (const wrong of [
    { temperature: 2.5 },
    { contextLength: 0 },
    { maxOutput: 10.5 },
    { effortStops: [{ effort: "ultracode", label: "All" }] },
  ]) {
    expect(ModelInfo.safeParse({ ...model, ...wrong }).success, JSON.stringify(wrong)).toBe(false);
  }
});

test("plan usage may pass its allowance, and says when it doesn't know the reset", () => {
  expect(PlanUsage.safeParse({ usedPercent: 130, resetsAt: null }).success).toBe(true);
  expect(PlanUsage.safeParse({ usedPercent: 130 }).success).toBe(false);
  expect(PlanUsage.safeParse({ usedPercent: -1, resetsAt: null }).success).toBe(false);
});
