/*
 * Pins down what the settings schemas accept, refuse and fill in. Input goes through `parse` where
 * the resulting document matters, and through `safeParse` where the verdict or its issues do.
 * Expected defaults are written out by hand, so changing a default in the schema has to be
 * repeated here. The later tests turn to single shapes, such as providers and hooks, and to the
 * helpers that read parsed settings.
 */
import { expect, test } from "vitest";
import {
  defaultModelFor,
  HookCommand,
  isPlanMode,
  ModelOverride,
  PermissionMode,
  ProviderConfig,
  SettingsPath,
  SettingsSchema,
} from "./settings.ts";

/**
 * What an untouched section and one with empty `categories` must both come to; two tests compare
 * with it.
 */
const safeguards = {
  enabled: false,
  categories: { sexual: true, hate: true, harassment: false, selfHarm: false },
  profile: "adult",
  crisisResources: "",
};

test("no settings at all give every section its default", () => {
  // The unknown key is dropped, not refused. `imageGeneration` has its video fields here only
  // because the whole section is absent.
  expect(SettingsSchema.parse({ unknown: 1 })).toEqual({
    providers: [],
    models: { defaults: {}, aliases: {}, overrides: {} },
    capabilities: {
      webSearch: { enabled: true, provider: "auto" },
      webFetch: true,
      webFetchPrivateNetworks: false,
      unifiedChat: false,
    },
    pricing: {},
    imageProviders: [],
    imageModels: { overrides: {} },
    imagePricing: {},
    imageGeneration: {
      enabled: true,
      maxImagesPerTurn: 8,
      videoEnabled: true,
      maxVideosPerTurn: 2,
    },
    dictation: { enabled: true },
    decisions: { enabled: true, services: [], autoMode: "compare", tool: true, helpers: true },
    limits: {},
    context: { autoCompactAt: 0.85 },
    ultracode: { enabled: true },
    checkpoints: { retentionDays: 30 },
    server: { signup: "invite", autoUpdate: true, updateChannel: "stable" },
    audit: { retentionDays: 90 },
    permissions: { defaultMode: "auto", allow: [], ask: [], deny: [], additionalDirectories: [] },
    hooks: {},
    cloud: { github: {} },
    enabledPlugins: {},
    extraKnownMarketplaces: {},
    compat: { claudeCode: true },
    mcpServers: {},
    prompts: { organizationInstructions: "" },
    safeguards,
    memory: { manualEditing: false },
    developer: { inspector: false },
    reports: { enabled: true },
  });
});

test("a section that is there gets the defaults of its own fields", () => {
  // An empty object still runs through its section's schema, so the field defaults apply, not the
  // default of the whole section.
  const settings = SettingsSchema.parse({
    imageGeneration: {},
    capabilities: { webSearch: {} },
    safeguards: { categories: {} },
    cloud: {},
  });
  // Settings from before there was video stay as they are.
  expect(settings.imageGeneration).toStrictEqual({ enabled: true, maxImagesPerTurn: 8 });
  expect(settings.capabilities.webSearch).toEqual({ enabled: true, provider: "auto" });
  expect(settings.safeguards).toEqual(safeguards);
  expect(settings.cloud).toEqual({ github: {} });
});

test("settings that are changed leave later ones alone", () => {
  // Collects a value and the objects and arrays nested in it, at any depth.
  const objectsOf = (value: unknown): unknown[] =>
    typeof value === "object" && value !== null
      ? [value, ...Object.values(value).flatMap(objectsOf)]
      : [];
  const objects = [SettingsSchema.parse({}), SettingsSchema.parse({})].flatMap(objectsOf);
  // Guards the next check, which would also hold for an empty list.
  expect(objects.length).toBeGreaterThan(80);
  // A Set compares objects by identity, so a default shared between two parses, or between `allow`
  // and `deny` in one, would make it smaller than the list.
  expect(new Set(objects).size).toBe(objects.length);
});

test.each([
  ["context", "autoCompactAt", [0.5, 0.98], [0.49, 0.99]],
  ["checkpoints", "retentionDays", [1, 3650], [0, 3651, 1.5]],
  ["audit", "retentionDays", [7, 365], [6, 366]],
  ["imageGeneration", "maxImagesPerTurn", [1, 100], [0, 101]],
  ["imageGeneration", "maxVideosPerTurn", [20], [21]],
  ["imageGeneration", "maxAudioPerTurn", [50], [51]],
  ["safeguards", "crisisResources", [" ".repeat(500)], ["x".repeat(501)]],
  ["prompts", "organizationInstructions", ["x".repeat(20_000)], ["x".repeat(20_001)]],
])("%s.%s has bounds", (section, field, right, wrong) => {
  // Sets one field alone; a successful parse has no error and gives an empty list.
  const issues = (value: unknown) =>
    SettingsSchema.safeParse({ [section]: { [field]: value } }).error?.issues ?? [];
  for (const value of right) expect(issues(value)).toEqual([]);
  // The array must match in length too: exactly one issue, whose path names the section first.
  for (const value of wrong) expect(issues(value)).toMatchObject([{ path: [section, field] }]);
});

test("a connector with a wrong name is a fault of that section, and says why", () => {
  const result = SettingsSchema.safeParse({ mcpServers: { "my.notes": { command: "notes" } } });
  expect(result.error?.issues).toMatchObject([
    { path: ["mcpServers", "my.notes"], message: "Use up to 64 letters, digits, - and _." },
  ]);
});

test("what other programs wrote into shared shapes is kept", () => {
  // Neither `Notification` nor the `prompt` type ever runs here, and `ref` and `autoUpdate` aren't
  // in the schema; loose objects carry them through.
  const shared = {
    extraKnownMarketplaces: {
      tools: { autoUpdate: true, source: { source: "github", repo: "a/b", ref: "main" } },
    },
    hooks: { Notification: [{ hooks: [{ type: "prompt", prompt: "Check it", model: "small" }] }] },
  };
  expect(SettingsSchema.parse(shared)).toMatchObject(shared);
});

test("provider settings", () => {
  const provider = {
    id: "local",
    type: "claude-code",
    name: "Mine",
    baseUrl: "claude-code://local",
  };
  // Strict equality also refuses keys that are present but undefined, so only `headers` and
  // `enabled` may be added.
  expect(ProviderConfig.parse(provider)).toStrictEqual({ ...provider, headers: {}, enabled: true });
  const accepts = (fields: object) => ProviderConfig.safeParse({ ...provider, ...fields }).success;
  expect(accepts({ parallelRequests: 64, modelsAtOnce: 16, vramGiB: 1_048_576 })).toBe(true);
  // Each entry spoils one field of a valid provider, so nothing else can cause the refusal.
  for (const wrong of [
    { parallelRequests: 65 },
    { parallelRequests: 0 },
    { parallelRequests: 1.5 },
    { modelsAtOnce: 17 },
    { vramGiB: 0 },
    { baseUrl: "/v1" },
  ]) {
    expect(accepts(wrong), JSON.stringify(wrong)).toBe(false);
  }
});

test("model overrides", () => {
  // An override gets no defaults: what it leaves out must stay distinguishable from a value that
  // was set.
  expect(ModelOverride.parse({})).toStrictEqual({});
  expect(ModelOverride.safeParse({ temperature: 2, toolCalling: "prompted" }).success).toBe(true);
  for (const wrong of [
    { temperature: 2.1 },
    { toolCalling: "auto" },
    { systemPrompt: "x".repeat(20_001) },
  ]) {
    expect(ModelOverride.safeParse(wrong).success).toBe(false);
  }
});

test("hooks run for up to an hour", () => {
  const accepts = (timeout: number) =>
    HookCommand.safeParse({ type: "command", command: "lint", timeout }).success;
  // The timeout must be above 0, and 3600 seconds itself still counts.
  expect([0, 3600, 3601].map(accepts)).toEqual([false, true, false]);
});

test("two permission modes plan", () => {
  expect(PermissionMode.options.filter(isPlanMode)).toEqual(["plan", "planAuto"]);
});

test("a mode without a model of its own starts with that of Chat", () => {
  const pick = (defaults: object) =>
    defaultModelFor(SettingsSchema.parse({ models: { defaults } }), "code");
  expect(pick({ chat: "a/b" })).toBe("a/b");
  expect(pick({ chat: "a/b", code: "a/c" })).toBe("a/c");
  // An empty text isn't nullish, so `??` keeps it instead of going on to Chat's model.
  expect(pick({ chat: "a/b", code: "" })).toBe("");
  expect(pick({})).toBeUndefined();
});

test("a path leads to one setting, and never out of the document", () => {
  expect(SettingsPath.safeParse(["providers", 0, "name"]).success).toBe(true);
  // In turn: no step, a negative and a fractional index, inherited names at the start, the end and
  // the middle, and 21 steps where 20 are the most.
  for (const path of [
    [],
    ["providers", -1],
    ["providers", 1.5],
    ["__proto__", "polluted"],
    ["models", "constructor"],
    ["models", "constructor", "prototype"],
    Array(21).fill("deep"),
  ]) {
    expect(SettingsPath.safeParse(path).success, JSON.stringify(path)).toBe(false);
  }
});
