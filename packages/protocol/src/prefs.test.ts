/*
 * Covers what parsing does to preferences: filling in defaults, dropping unknown keys, keeping
 * people's values apart and refusing bad input. The starting point is mostly `defaultUserPrefs`,
 * which parses an empty object, so the defaults are those of the schemas themselves.
 */
import { describe, expect, test } from "vitest";
import { defaultUserPrefs, UserPrefs } from "./prefs.ts";

test("a person who chose nothing has every preference", () => {
  // The whole object is compared, so a preference that is added or gets another default has to be
  // changed here too. Nested sections appear although nothing was given, because each is parsed
  // from an empty object of its own.
  expect(defaultUserPrefs()).toEqual({
    appearance: {
      theme: "system",
      chatFont: "serif",
      interfaceFont: "sans",
      textSize: "m",
      transcriptWidth: "medium",
      motion: "system",
    },
    code: {
      font: "",
      syntaxTheme: { light: "velmora-light", dark: "velmora-dark" },
      transcriptView: "normal",
      suggestions: true,
      permanentGoalMode: false,
      explainChanges: false,
    },
    sidebar: {
      status: "active",
      environments: ["local", "cloud", "remote", "ssh"],
      groupBy: "folder",
      sortBy: "activity",
      showEmptyGroups: false,
    },
    remoteControl: true,
    thinking: true,
    language: "en",
    defaultMode: "chat",
    notifications: { taskFinished: true, permissionNeeded: true },
    callMe: "",
    personalization: {
      instructions: "",
      responseStyle: "default",
      personality: { selected: "velmora", customModes: [] },
      velmoraMd: "",
    },
    models: {},
    personalModels: {},
    chat: { coworkOffer: true },
    permissions: { allow: [] },
    privacy: { historyRetentionDays: null, temporaryChats: "private" },
    git: { authorName: "", authorEmail: "" },
    memory: { searchChats: true, generate: true, sensitive: false },
    ssh: { connections: [] },
    whatsNew: { seen: null, from: null },
    shortcuts: {},
    connectors: [],
    dictation: { language: "auto", holdToRecord: true },
    plugins: { enabled: {} },
  });
});

test("one choice leaves the rest of its section at the defaults, and unknown keys go", () => {
  // Starting from the full defaults means the comparison also proves that `chatFont` and the other
  // neighbours of `theme` were filled in, and that both `gone` keys were stripped.
  const expected = defaultUserPrefs();
  expected.appearance.theme = "dark";
  expect(UserPrefs.parse({ appearance: { theme: "dark", gone: 1 }, gone: 1 })).toEqual(expected);
});

test("two people never share a default", () => {
  // The changes are made in place, in arrays and records, before the second call. If parsing
  // handed out one common default object, the pushed rule or the removed environment would turn up
  // in `yours`.
  const mine = defaultUserPrefs();
  mine.permissions.allow.push("Bash(ls)");
  mine.sidebar.environments.pop();
  mine.plugins.enabled.notes = true;
  mine.personalModels["mine/one"] = { toolCalling: "native" };
  const yours = defaultUserPrefs();
  expect(yours.permissions.allow).toEqual([]);
  expect(yours.sidebar.environments).toHaveLength(4);
  expect(yours.plugins.enabled).toEqual({});
  expect(yours.personalModels).toEqual({});
});

describe("what a preference refuses", () => {
  // The apostrophe is the curly one from the schema's message; a straight one would not match.
  const fontHint = "Use the font’s name, without quotes";
  // Null stands for accepted. `expect.any(String)` is used where the schema sets no message of its
  // own and the library words it. The pairs sit on the limits: 100 characters pass and 101 fail,
  // 3650 days pass and 0 fail.
  test.each([
    [{ code: { font: "a".repeat(100) } }, null],
    [{ code: { font: "a".repeat(101) } }, expect.any(String)],
    [{ code: { font: 'Mono"; x' } }, fontHint],
    [{ code: { font: "Mono\\" } }, fontHint],
    [{ code: { font: "Mono\t" } }, fontHint],
    [{ code: { syntaxTheme: { dark: "Night_Owl" } } }, "Not a syntax theme id"],
    [{ privacy: { historyRetentionDays: 3650 } }, null],
    [{ privacy: { historyRetentionDays: 0 } }, expect.any(String)],
    [{ privacy: { historyRetentionDays: 30.5 } }, expect.any(String)],
    [{ dictation: { language: "de" } }, null],
    [{ dictation: { language: "de-AT" } }, expect.any(String)],
    [{ shortcuts: { search: "Mod+k" } }, "Not a shortcut"],
  ])("%j: %s", (prefs, message) => {
    // A successful parse has no error, so the chain gives undefined and `??` makes it the table's
    // null. `toEqual` is needed because `toBe` would not apply the `expect.any` matcher.
    expect(UserPrefs.safeParse(prefs).error?.issues[0]?.message ?? null).toEqual(message);
  });
});
