/*
 * Runs SettingsService against real files: a test writes JSON into a trial folder, loads it, then
 * changes it through the service or by hand. The checks look at two sides, the merged result in
 * memory and the text on disk, because a part that can't be used is left out of the first and
 * stays in the second. Loading has to come before reading, and project files join in through
 * setProject, which loads and starts watching by itself.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { SettingsSnapshot } from "@velmora/protocol/workspaces";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { NodeWorkspaceFs } from "../fs/local-files.ts";
import { trialFolder } from "../trial-folder.ts";
import { SettingsService, SettingsValidationError } from "./settings-service.ts";

const files = new NodeWorkspaceFs();
let folder: string;
let path: string;
let settings: SettingsService;

beforeEach(() => {
  folder = trialFolder();
  path = join(folder, "settings.json");
  settings = new SettingsService(files, folder);
});
// The test with a project and the last one leave watches running, which would otherwise go on
// after their test.
afterEach(() => settings.unwatch());

const onDisk = () => JSON.parse(readFileSync(path, "utf8"));
/**
 * A string goes to disk as it is, so that broken JSON can be tried; other content is serialized
 * first.
 */
const loadedFrom = async (content: unknown) => {
  writeFileSync(path, typeof content === "string" ? content : JSON.stringify(content));
  await settings.load();
};

test("nothing is answered before the first load, and a missing file means the defaults", async () => {
  expect(() => settings.effective).toThrow("SettingsService.load() has not run");
  await settings.load();
  expect(settings.effective.server.signup).toBe("invite");
  expect(settings.snapshot()).toMatchObject({ origins: {}, projectRoot: null, errors: [] });
  // Loading a missing file doesn't create it.
  expect(existsSync(path)).toBe(false);
});

test.each([
  ["[]", "Settings file must contain a JSON object"],
  ["{", "Invalid JSON: "],
])("a file with %s is reported and never written over", async (text, error) => {
  await loadedFrom(text);
  expect(settings.snapshot().errors).toEqual([
    { layer: "global", message: expect.stringContaining(error) },
  ]);
  const writing = settings.set("global", ["server", "signup"], "open");
  // The closing bracket is left out of the expected text because the parser's own words may follow
  // "Invalid JSON: ". The refusal comes before anything is written, as #change reads the file
  // again and stops at an unreadable one.
  await expect(writing).rejects.toThrow(`${path} can't be read (${error}`);
  expect(readFileSync(path, "utf8")).toBe(text);
});

test("a bad entry takes out its own section only, and stays in the file", async () => {
  const providers = [{ id: 1 }];
  await loadedFrom({ providers, server: { signup: "open" }, unknown: 1 });
  expect(settings.effective).toMatchObject({ providers: [], server: { signup: "open" } });
  expect(settings.snapshot().errors[0]?.message).toMatch(/^providers\.0\.\w+: /);
  // The new value is checked together with the usable part of the file but written into the raw
  // one. That is why the bad provider and the unknown key are still there afterwards.
  await settings.set("global", ["context", "autoCompactAt"], 0.7);
  expect(settings.effective.context.autoCompactAt).toBe(0.7);
  expect(onDisk()).toEqual({
    providers,
    server: { signup: "open" },
    unknown: 1,
    context: { autoCompactAt: 0.7 },
  });
});

test("a provider of a type that no longer exists leaves the file", async () => {
  await loadedFrom({ providers: [{ type: "chatgpt-chat", id: "old" }], keep: true });
  expect(settings.snapshot().errors).toEqual([]);
  // Here loading alone has already rewritten the file, since no set or reset ran. The unknown key
  // survives that too.
  expect(onDisk()).toEqual({ providers: [], keep: true });
});

describe("writing", () => {
  test("refuses what the whole doesn't allow, with the reason", async () => {
    await loadedFrom({ server: { signup: "open" } });
    const refused = settings.set("global", ["server", "signup"], "perhaps");
    await expect(refused).rejects.toThrow(SettingsValidationError);
    await expect(refused).rejects.toThrow(/^server\.signup: /);
    // The section exists, so the call gets as far as looking for the layer; without a project
    // there is only the global one.
    await expect(settings.set("project", ["server", "signup"], "open")).rejects.toThrow(
      "No project settings layer is active",
    );
    expect([onDisk(), settings.effective.server.signup]).toEqual([
      { server: { signup: "open" } },
      "open",
    ]);
  });

  test("keeps the order of the calls, and what was edited by hand in the meantime", async () => {
    await loadedFrom({ server: { signup: "open" } });
    const told: SettingsSnapshot[] = [];
    const stop = settings.onChange((snapshot) => told.push(snapshot));
    // No reload follows this edit, so the layer in memory still says signup is open. Each change
    // starts from what the file says at its turn, and the old signup value is gone from there.
    writeFileSync(path, JSON.stringify({ reports: { enabled: false } }));
    const first = settings.set("global", ["server", "signup"], "open");
    const second = settings.set("global", ["server", "autoUpdate"], false);
    const third = settings.reset("global", ["server", "signup"]);
    await Promise.all([first, second, third]);
    stop();
    // Traced in order: the first call adds signup, the second adds autoUpdate, the third takes
    // signup out again. Run in another order, signup could remain.
    expect(readFileSync(path, "utf8")).toBe(
      `${JSON.stringify({ reports: { enabled: false }, server: { autoUpdate: false } }, null, 2)}\n`,
    );
    // Removing the last value of a section removes the section as well, so no empty server object
    // is left.
    await settings.reset("global", ["server", "autoUpdate"]);
    expect(settings.layerRaw("global")).toEqual({ reports: { enabled: false } });
    // One snapshot for each of the three writes; the listener was removed before the fourth.
    expect(told).toHaveLength(3);
    expect(told[0]?.effective).toMatchObject({ server: { signup: "open", autoUpdate: true } });
  });

  test("doesn't overwrite a file that was broken a moment ago", async () => {
    await loadedFrom({ server: { signup: "open" } });
    writeFileSync(path, '{ "server": ');
    // The layer in memory is still a good one here, so only reading the file again keeps the reset
    // from replacing the half-typed text.
    await expect(settings.reset("global", ["server"])).rejects.toThrow("Fix the file first.");
    expect(readFileSync(path, "utf8")).toBe('{ "server": ');
  });
});

test("a project's files win over the global one, and leave with the project", async () => {
  const root = join(folder, "project");
  mkdirSync(join(root, ".velmora"), { recursive: true });
  const write = (name: string, content: object) =>
    writeFileSync(join(root, ".velmora", name), JSON.stringify(content));
  write("settings.json", { context: { autoCompactAt: 0.6 }, memory: { manualEditing: true } });
  write("settings.local.json", { context: { autoCompactAt: 0.7 } });
  await loadedFrom({ context: { autoCompactAt: 0.5 }, audit: { retentionDays: 30 } });
  await settings.setProject({ root, fs: files });
  expect(settings.effective.context.autoCompactAt).toBe(0.7);
  // Both project files set autoCompactAt. Layers go global, project, local, and the later one wins
  // for the value (0.5, 0.6, then 0.7) as well as for its origin.
  expect(settings.snapshot()).toMatchObject({
    origins: { "context.autoCompactAt": "local", "memory.manualEditing": "project" },
    projectRoot: root,
  });
  await settings.setProject(undefined);
  expect(settings.snapshot()).toMatchObject({ origins: {}, projectRoot: null });
  expect(settings.effective).toMatchObject({ context: { autoCompactAt: 0.5 } });
});

test("an edit by hand is picked up while the backend runs", async () => {
  await loadedFrom({});
  settings.watch();
  writeFileSync(path, JSON.stringify({ reports: { enabled: false } }));
  // The reload comes through the file watch and the queue, so the check is repeated until it
  // holds, for five seconds at most.
  await vi.waitFor(() => expect(settings.effective.reports.enabled).toBe(false), 5_000);
});
