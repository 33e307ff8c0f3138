import { existsSync, mkdirSync, readFileSync, realpathSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { InteractionAnswer } from "@velmora/protocol/interactions";
import type { Part } from "@velmora/protocol/messages";
import type { Rule } from "@velmora/testkit/model-server/script";
import { expect, test, vi } from "vitest";
import { buildRunner } from "../../../../runner/scripts/build.ts";
import { trialServer } from "../../providers/trial-server.ts";
import { trialFolder } from "../../trial-folder.ts";
import { trialBackend } from "./trial-backend.ts";

/** A desktop app's backend with a model that follows these rules, and a folder to work in. */
async function desktop(rules: readonly Rule[]) {
  const server = await trialServer({ rules: [...rules, { reply: [{ text: "Done." }] }] });
  const machine = realpathSync(trialFolder());
  const runnerDir = join(machine, "builds");
  await buildRunner(runnerDir);
  const folder = join(machine, "shop");
  mkdirSync(folder);
  writeFileSync(join(folder, "notes.md"), "Buy milk\n");

  const env = { ...process.env, HOME: machine };
  const { services, person } = await trialBackend({ runnerDir, env });
  const type = "openai-compatible";
  const provider = { id: "local", type, name: "Ours", baseUrl: server.url(type) };
  await services.settings.set("global", ["providers"], [provider]);
  await services.providers.syncWithSettings();
  const ada = await person("ada");
  const { id: workspaceId } = await ada.call("workspaces.addLocal", { path: folder });
  const model = "local/scripted";

  /** Sends the message and gives the answers, until nothing goes on any more. */
  async function ask(id: string, text: string, answers: readonly InteractionAnswer[] = []) {
    const left = [...answers];
    await ada.call("chat.send", { sessionId: id, parts: [{ type: "text", text }] });
    while (services.chat.activity().turns + services.chat.activity().background > 0) {
      const { pending } = await ada.call("sessions.subscribe", { id });
      const [answer] = left;
      if (pending && answer) {
        const interaction = { sessionId: id, interactionId: pending.id, answer };
        await ada.call("chat.respond", interaction);
        left.shift();
      }
      await sleep(10);
    }
    expect(left).toEqual([]);
    return (await ada.call("sessions.subscribe", { id })).messages.flatMap(({ parts }) =>
      parts.flatMap(textsOf),
    );
  }
  return { server, ada, ask, folder, workspaceId, model };
}

function textsOf(part: Part): string[] {
  if (part.type === "text" || part.type === "context") return [part.text];
  if (part.type !== "tool_result") return [];
  return part.content.flatMap((item) => (item.type === "text" ? item.text : []));
}

test("an agent plans, asks, changes files and has another agent look at them", async () => {
  const edit = { file_path: "notes.md", old_string: "milk", new_string: "bread" };
  const question = {
    question: "Which bread?",
    header: "Bread",
    options: [
      { label: "Rye", description: "Dark" },
      { label: "Wheat", description: "Light" },
    ],
    multiSelect: false,
  };
  const check = {
    description: "Check the notes",
    prompt: "Read notes.md and tell what it says.",
    subagent_type: "general-purpose",
    run_in_background: true,
  };
  const { server, ada, ask, folder, workspaceId, model } = await desktop([
    {
      match: { last: "Read notes.md" },
      reply: [{ call: "Read", args: { file_path: "notes.md" } }],
    },
    {
      match: { last: "Change the notes" },
      reply: [{ call: "ExitPlanMode", args: { plan: "Bread" } }],
    },
    {
      match: { last: "approved the plan" },
      reply: [{ call: "AskUser", args: { questions: [question] } }],
    },
    { match: { last: "Which bread?" }, reply: [{ call: "Edit", args: edit }] },
    { match: { last: "Edited notes.md" }, reply: [{ call: "Agent", args: check }] },
    { match: { last: "Buy bread" }, reply: [{ text: "It says: buy bread." }] },
  ]);
  const { id } = await ada.call("sessions.create", { mode: "code", workspaceId, model });
  await ada.call("sessions.update", { id, permissionMode: "plan" });
  const told = await ask(id, "Change the notes", [
    { behavior: "allow", mode: "acceptEdits" },
    { answers: { "Which bread?": "Rye" } },
  ]);
  expect(readFileSync(join(folder, "notes.md"), "utf8")).toBe("Buy bread\n");
  expect(told.at(-2)).toMatch(/sub-agent "Check the notes" has finished.*It says: buy bread\.$/s);
  expect(told.at(-1)).toBe("Done.");
  expect(await ada.call("checkpoints.list", { sessionId: id })).toHaveLength(1);
  server.assertClean();
});

test("a chat gets a folder of its own with its first call", async () => {
  const write = { file_path: "sum.txt", content: "42" };
  const { server, ada, ask, model } = await desktop([
    { match: { last: "How much" }, reply: [{ call: "Write", args: write }] },
    { match: { last: "sum.txt" }, reply: [{ call: "Read", args: { file_path: "sum.txt" } }] },
  ]);
  const { id } = await ada.call("sessions.create", { mode: "chat", model });
  await ask(id, "Hello");
  const folderOf = async () =>
    (await ada.call("sessions.list", { limit: 9 })).find((session) => session.id === id)
      ?.workspaceId;
  expect(await folderOf()).toBeNull();
  expect(await ask(id, "How much is it?")).toContainEqual(expect.stringMatching(/1\t42$/));
  expect(await folderOf()).toEqual(expect.any(String));
  server.assertClean();
});

test("in Auto mode a decision model judges beside the reviewer, and by itself once it may", async () => {
  const tags = { models: [{ name: "tev1", capabilities: ["decision"] }] };
  const { server, ada, ask, folder, workspaceId, model } = await desktop([
    { match: { route: "/api/tags" }, reply: [{ json: tags }] },
    { match: { kind: "review" }, reply: [{ text: "BLOCK: Nobody asked for that." }] },
    // The scripted decision model lets "run" through.
    {
      match: { last: "Clean up" },
      reply: [{ call: "Bash", args: { command: "rm  notes.md # run" } }],
    },
  ]);
  const gpu = { id: "gpu", type: "ollama", name: "GPU", baseUrl: server.url("ollama") } as const;
  await ada.call("providers.save", gpu);
  const comparison = async () => (await ada.call("decisions.status", {})).comparison;
  const { id } = await ada.call("sessions.create", { mode: "code", workspaceId, model });
  await ada.call("sessions.update", { id, permissionMode: "auto" });

  await ask(id, "Clean up");
  expect(existsSync(join(folder, "notes.md"))).toBe(true);
  const miss = {
    tool: "Bash",
    summary: "Bash: rm notes.md # run",
    verdict: "BLOCK: Nobody asked for that.",
  };
  await vi.waitFor(async () =>
    expect(await comparison()).toMatchObject({ checked: 1, wronglyAllowed: 1, misses: [miss] }),
  );

  await ada.call("settings.set", { path: ["decisions", "autoMode"], value: "approve" });
  await ask(id, "Clean up");
  expect(existsSync(join(folder, "notes.md"))).toBe(false);
  expect(await comparison()).toMatchObject({ checked: 1, approved: 1 });
  server.assertClean();
});
