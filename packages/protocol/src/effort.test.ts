/*
 * Tests how one stored effort level turns into what the control shows, what a request carries and
 * which word the prompt gets. Small models, one for each kind of reasoning support plus some with
 * their own levels, recommendations or stops, feed a table that checks all three results together.
 * The remaining tests cover a missing model, clamping at the edges and the level that a session
 * keeps.
 */
import { expect, test } from "vitest";
import {
  clamp,
  type EffortModel,
  type EffortOptions,
  effectiveEffort,
  effortChoices,
  effortGuidance,
  recommendedEffort,
  sessionEffort,
  shownEffort,
} from "./effort.ts";
import type { Effort } from "./models.ts";
import type { Mode } from "./settings.ts";

/**
 * Names no levels, so its native ones fall back to low, medium and high.
 */
const named: EffortModel = { capabilities: { reasoning: "effort" } };
/**
 * Listed out of order on purpose: native levels follow the order of `LEVELS`, which `clamp` relies
 * on.
 */
const few: EffortModel = { ...named, effortLevels: ["high", "low", "minimal"] };
const budget: EffortModel = { capabilities: { reasoning: "budget" } };
const toggle: EffortModel = { capabilities: { reasoning: "toggle" } };
const plain: EffortModel = { capabilities: { reasoning: "none" } };
const eager: EffortModel = {
  ...plain,
  recommendedEffort: { chat: "low", work: "low", code: "ultracode" },
};
/**
 * Fixed stops win over the reasoning kind: they are the native levels even with `none`, and they
 * rule out Ultracode.
 */
const stops: EffortModel = {
  ...plain,
  effortStops: [
    { effort: "low", label: "Quick" },
    { effort: "medium", label: "Normal" },
    { effort: "high", label: "Deep" },
  ],
};

/**
 * Model, mode, stored level and options, then the expected shown level, sent level and guidance
 * word. For `few` at medium, the control shows medium and low is sent, but there is no word
 * because medium ranks below its highest level, high.
 */
type Row = [EffortModel, Mode, Effort | null, EffortOptions, (string | null)[]];
const rows: Row[] = [
  [named, "chat", null, {}, ["medium", "medium", null]],
  [named, "chat", "xhigh", {}, ["xhigh", "high", "thorough"]],
  [named, "chat", "ultracode", {}, ["max", "high", "exhaustive"]],
  [named, "code", "ultracode", {}, ["ultracode", "ultracode", "thorough"]],
  [named, "code", "ultracode", { ultracode: false }, ["xhigh", "high", "thorough"]],
  [few, "chat", null, {}, ["low", "low", "brief"]],
  [few, "chat", "medium", {}, ["medium", "low", null]],
  [budget, "chat", "max", {}, ["max", "max", null]],
  [toggle, "chat", "low", {}, ["low", "high", "brief"]],
  [toggle, "chat", "high", { thinking: false }, ["high", null, "careful"]],
  [toggle, "chat", "xhigh", { thinking: false }, ["xhigh", "high", "thorough"]],
  [plain, "code", "high", {}, ["high", null, "careful"]],
  [plain, "code", "medium", {}, ["medium", null, null]],
  [eager, "code", null, {}, ["max", null, "exhaustive"]],
  [stops, "code", "max", {}, ["high", "high", null]],
  [stops, "code", "ultracode", {}, ["high", "high", null]],
];

test.each(rows)("%j in %s at %s with %j", (model, mode, stored, options, expected) => {
  expect([
    shownEffort(stored, model, mode, options),
    effectiveEffort(stored, model, mode, options),
    effortGuidance(stored, model, mode, options),
  ]).toEqual(expected);
});

test("without a model there is no effort", () => {
  expect(effortChoices(null, "code")).toEqual([]);
  expect(recommendedEffort(undefined, "code")).toBeNull();
  expect(shownEffort("high", null, "code")).toBeNull();
  expect(effectiveEffort("high", null, "code")).toBeNull();
  expect(effortGuidance("low", null, "code")).toBeNull();
});

test("a level below all that is offered becomes the lowest of them", () => {
  // Null ranks below every level, so nothing in the list is low enough and the first entry is
  // taken.
  expect(clamp(null, ["low", "high"])).toBe("low");
  expect(clamp("medium", ["high", "max"])).toBe("high");
  expect(clamp("max", [])).toBeNull();
});

test("only Code sessions keep Ultracode", () => {
  expect(sessionEffort("ultracode", "work")).toBe("max");
  expect(sessionEffort("ultracode", "code")).toBe("ultracode");
  expect(sessionEffort(null, "chat")).toBeNull();
});
