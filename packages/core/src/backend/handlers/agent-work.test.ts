/*
 * Lets whole agent turns run on a trial desktop against a model server that follows a script. A
 * script entry answers when its match fits the request, mostly by the text that came last, so each
 * tool result calls up the next step. The tests then look at the files on disk, at what the
 * session told and at what the handlers report. Answers to permission requests and questions are
 * handed over in the order in which they are needed.
 */
import { existsSync, readFileSync, realpathSync } from "node:fs";
import { join } from "node:path";
import { ToolServer } from "@velmora/testkit/tool-server/tool-server";
import { expect, onTestFinished, test, vi } from "vitest";
import { trialFolder } from "../../trial-folder.ts";
import { trialDesktop } from "./trial-desktop.ts";

test("an agent plans, asks, changes files and has another agent look at them", async () => {
  // The notes start with milk, so this edit turns "Buy milk" into "Buy bread", and the sub-agent's
  // Read result then matches the last script entry.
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
  // Runs in the background, so the main agent gets the result later, as a message that the
  // sub-agent has finished. The prompt is what the first script entry waits for.
  const check = {
    description: "Check the notes",
    prompt: "Read notes.md and tell what it says.",
    subagent_type: "general-purpose",
    run_in_background: true,
  };
  const { server, ada, ask, folder, workspaceId, model } = await trialDesktop([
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
  // The first answer approves the plan and switches to acceptEdits, the second picks the bread.
  // The edit itself needs no third answer because of that mode.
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
  const { server, ada, ask, model } = await trialDesktop([
    { match: { last: "How much" }, reply: [{ call: "Write", args: write }] },
    { match: { last: "sum.txt" }, reply: [{ call: "Read", args: { file_path: "sum.txt" } }] },
  ]);
  const { id } = await ada.call("sessions.create", { mode: "chat", model });
  // No script entry fits this message, so no tool is called and the chat must still be without a
  // folder afterwards.
  await ask(id, "Hello");
  const folderOf = async () =>
    (await ada.call("sessions.list", { limit: 9 })).find((session) => session.id === id)
      ?.workspaceId;
  expect(await folderOf()).toBeNull();
  // Read puts the line number and a tab before each line, hence "1", a tab and the 42 that Write
  // has just saved.
  expect(await ask(id, "How much is it?")).toContainEqual(expect.stringMatching(/1\t42$/));
  expect(await folderOf()).toEqual(expect.any(String));
  server.assertClean();
});

test("a session's tools go along when it moves to another folder in mid-turn", async () => {
  // A temporary folder may be reached through a symbolic link. Resolving it first makes the path
  // comparable with what pwd prints.
  const stock = realpathSync(trialFolder());
  const write = { file_path: "new.md", content: "Flour" };
  const { ada, ask, folder, workspaceId, model } = await trialDesktop(
    [
      { match: { last: "Go on" }, reply: [{ call: "ChangeDirectory", args: { path: stock } }] },
      { match: { last: "now works in" }, reply: [{ call: "Write", args: write }] },
      { match: { last: "new.md" }, reply: [{ call: "Bash", args: { command: "pwd" } }] },
    ],
    { models: [{ id: "scripted", context: 200_000 }] },
  );
  const { id } = await ada.call("sessions.create", { mode: "code", workspaceId, model });
  await ada.call("sessions.update", { id, permissionMode: "acceptEdits" });
  const told = await ask(id, "Go on", [{ behavior: "allow" }, { behavior: "allow" }]);
  // The output of pwd, followed by the exit code: the shell started in the new folder within the
  // same turn.
  expect(told).toContain(`${stock}\n\nExit code 0.`);
  // Write was given the bare name new.md, so where the file lands shows which folder the tool
  // worked in: not the old one, but the new.
  expect([folder, stock].map((place) => existsSync(join(place, "new.md")))).toEqual([false, true]);
});

test("an agent uses a connector in the step after it has added it", async () => {
  const connector = await ToolServer.start();
  onTestFinished(() => connector.close());
  const { ada, ask, workspaceId, model } = await trialDesktop(
    [
      {
        match: { last: "Add it" },
        reply: [{ call: "AddConnector", args: { name: "box", url: connector.url } }],
      },
      { match: { last: "Added box" }, reply: [{ call: "mcp__box__say", args: { text: "Hi" } }] },
    ],
    { models: [{ id: "scripted", context: 200_000 }] },
  );
  const { id } = await ada.call("sessions.create", { mode: "code", workspaceId, model });
  await ada.call("sessions.update", { id, permissionMode: "bypassPermissions" });
  // The tool mcp__box__say exists only once the connector is added. Its "Hi" shows that the tools
  // were gathered again between two steps of one turn.
  expect(await ask(id, "Add it", [{ behavior: "allow" }])).toContain("Hi");
});

test("in Auto mode a decision model judges beside the reviewer, and by itself once it may", async () => {
  // Answers the provider's request for its models. The capability marks tev1 as a model that can
  // take decisions.
  const tags = { models: [{ name: "tev1", capabilities: ["decision"] }] };
  const { server, ada, ask, folder, workspaceId, model } = await trialDesktop([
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
  // The decision model would have let the command run, but so far it is only compared, so the
  // reviewer's BLOCK counts and the file stays.
  expect(existsSync(join(folder, "notes.md"))).toBe(true);
  // The command has two spaces after rm and the summary has one, so the summary is expected with
  // its white space collapsed.
  const miss = {
    tool: "Bash",
    summary: "Bash: rm notes.md # run",
    verdict: "BLOCK: Nobody asked for that.",
  };
  // The comparison may be noted only after the turn has ended, so it is polled instead of read
  // once.
  await vi.waitFor(async () =>
    expect(await comparison()).toMatchObject({ checked: 1, wronglyAllowed: 1, misses: [miss] }),
  );

  // From here on the decision model may approve by itself. The same request then deletes the file,
  // and "checked" stays at 1 while "approved" rises to 1.
  await ada.call("settings.set", { path: ["decisions", "autoMode"], value: "approve" });
  await ask(id, "Clean up");
  expect(existsSync(join(folder, "notes.md"))).toBe(false);
  expect(await comparison()).toMatchObject({ checked: 1, approved: 1 });
  server.assertClean();
});
