/*
 * Exercises the adapter on top of a trial service whose program follows a script, so that process
 * starts and their arguments can be counted and inspected. The first test follows the model list
 * from its initial guesses to the limits learned during a reply, including the file they are saved
 * in. The others cover what health and streaming answer when the program, the service or a
 * person's sign-in is missing.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import {
  chatRequest,
  eventsOf,
  provider,
  readTool,
  trialDeps,
} from "../providers/trial-provider.ts";
import { createClaudeCodeAdapter } from "./claude-code-adapter.ts";
import { trialClaudeCode } from "./trial-claude-code.ts";

// Each of many processes takes a second to start while the whole suite runs.
vi.setConfig({ testTimeout: 60_000 });

const instance = provider("claude-code", "claude-code://local");

test("lists the program's models, and learns how much they take", async () => {
  const levels = { thinking: ["low", "high"] };
  // The service reads this clock, so time passes for it only where the test adds to it.
  let now = 0;
  await using trial = await trialClaudeCode(
    {
      models: [
        { id: "claude-opus-4-6", ...levels, entry: { value: "default", displayName: "Default" } },
        { id: "claude-new-1", name: "New 1" },
        { id: "claude-opus-4-6", name: "Opus 4.6", ...levels },
        { id: "other-1" },
      ],
      rules: [{ reply: [{ text: "Hi" }] }],
    },
    { now: () => now },
  );
  const { readBlob } = trialDeps;
  const adapter = createClaudeCodeAdapter(instance, { claudeCode: trial.service, readBlob });
  const opus = {
    modelId: "claude-opus-4-6",
    displayName: "Claude Opus 4.6",
    source: "catalog",
    effortLevels: ["low", "high"],
    recommendedEffort: { code: "high", chat: "medium", work: "medium" },
  };
  const unknown = {
    modelId: "claude-new-1",
    displayName: "Claude New 1",
    source: "default",
    contextLength: 200_000,
    maxOutput: 32_000,
    capabilities: { reasoning: "budget" },
    effortLevels: ["low", "medium", "high", "xhigh", "max"],
  };
  // The array has to match in length too: of the four scripted entries two remain, with the
  // repeated claude-opus-4-6 listed once and other-1 left out.
  expect(await adapter.listModels()).toMatchObject([opus, unknown]);

  // With a tool it is no one-off, whose process ends before it can tell more.
  const asked = chatRequest({ model: "claude-new-1", effort: "high", tools: [readTool] });
  await eventsOf(adapter.stream(asked));
  // This model names no effort levels, so the requested "high" must not reach the program as an
  // argument.
  expect(trial.cli.starts().at(-1)?.args).not.toContain("--effort");
  await expect
    .poll(() => adapter.listModels(), { timeout: 30_000 })
    .toMatchObject([opus, { ...unknown, source: "detected" }]);
  // The numbers equal the defaults expected above, so in the list only the source shows that they
  // were learned.
  const learned = { contextWindow: 200_000, maxOutput: 32_000 };
  await expect
    .poll(() => readFileSync(join(trial.dir, "data", "models.json"), "utf8"), { timeout: 30_000 })
    .toBe(JSON.stringify({ "claude-new-1": learned }, null, 2));
  // However often the polls listed the models, the count stands at two. Ten minutes later, at
  // 600,000 ms, one more listing starts a third process.
  expect(trial.cli.starts()).toHaveLength(2);
  now += 10 * 60 * 1000;
  await adapter.listModels();
  expect(trial.cli.starts()).toHaveLength(3);
});

test("tells what is missing", async () => {
  await using trial = await trialClaudeCode({}, { env: { VELMORA_CLAUDE_CODE_BIN: "" } });
  const { readBlob } = trialDeps;
  const adapter = createClaudeCodeAdapter(instance, { claudeCode: trial.service, readBlob });
  expect(await adapter.listModels()).toEqual([]);
  expect(await adapter.health()).toMatchObject({
    ok: false,
    error: "Claude Code is not installed yet.",
  });
  // The stream doesn't throw without a program: its first event carries the error.
  const [refusal] = await eventsOf(adapter.stream(chatRequest()));
  expect(refusal).toMatchObject({ reason: "error", error: { code: "provider_auth" } });
  const without = createClaudeCodeAdapter(instance, { readBlob });
  expect(await without.health()).toMatchObject({
    error: "Claude Code cannot run on this backend.",
  });
});

test("a server's program is well before anybody signed in to it", async () => {
  await using trial = await trialClaudeCode({}, { desktop: false }, { signedIn: false });
  const deps = { claudeCode: trial.service, readBlob: trialDeps.readBlob };
  // Without a user id, health passes although nobody is signed in; the adapter made for "ada"
  // needs that person's own sign-in.
  expect(await createClaudeCodeAdapter(instance, deps).health()).toMatchObject({ ok: true });
  expect(await createClaudeCodeAdapter(instance, deps, "ada").health()).toMatchObject({
    error: "Not signed in to Claude.",
  });
});
