/*
 * Plays whole conversations of a Code session through the real chat service, with the model's
 * replies and the person's answers written out beforehand. The helper sends one message, answers
 * each card as it appears until the turn is over, and returns the cards, the tool results and the
 * folder. The tests then compare these with what was stored in the session's row, on disk or in
 * the task list.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { InteractionAnswer } from "@velmora/protocol/interactions";
import { expect, test } from "vitest";
import type { PermissionContext } from "../../permissions/permission-decision.ts";
import type { StreamEvent } from "../../providers/model-adapter.ts";
import { trialWorkspace } from "../../workspaces/trial-workspace.ts";
import { words } from "../scripted-chat.ts";
import { scriptedToolServices } from "../scripted-tool-services.ts";
import { trialChat } from "../trial-chat.ts";
import { callsTool, says } from "../turn/scripted-turn.ts";

/** A Code session in a real folder, whose model makes these replies and whose person gives these answers. */
async function work(replies: readonly StreamEvent[][], answers: readonly InteractionAnswer[] = []) {
  const folder = await trialWorkspace({ "notes.md": "Milk\n" });
  const { root, home } = folder;
  // Copies, because replies and answers are shifted off as they are used and the caller's lists
  // should stay whole.
  const left = { replies: [...replies], answers: [...answers] };
  // Edit is allowed by rule, so a refused edit in these tests comes from the mode and not from a
  // missing permission. The mode given here is replaced by the session's own whenever the context
  // is asked for, which is how an approved plan affects the very next call.
  const context: PermissionContext = {
    mode: "default",
    rules: { allow: ["Edit"], ask: [], deny: [] },
    ...{ cwd: root, home, projectRoot: root, roots: [root] },
    isReadOnly: () => false,
  };
  // `id` is declared further down, which works because the model is first asked after the session
  // exists. Requests that don't belong to this session get "Noted", so they can't take a reply out
  // of the script. When the script runs out, "Done" ends the turn.
  const trial = await trialChat(
    ({ messages }) =>
      messages[0]?.sessionId === id ? (left.replies.shift() ?? says("Done")) : says("Noted"),
    {
      toolServices: {
        ...scriptedToolServices,
        workspace: async () => folder,
        permissionContext: async ({ permissionMode }) => ({
          ...context,
          mode: permissionMode ?? "default",
        }),
      },
    },
  );
  const { chat, repo } = trial;
  const { id } = await repo.create({ mode: "code", title: "Shop", permissionMode: "plan" });
  const cards: unknown[] = [];
  await chat.send(id, words("Go on"));
  // Polls until the turn is over. An answer is used up, and its card recorded, only when `respond`
  // accepts it, so a card that is gone by then costs no answer. With no answers left, the loop
  // goes on for as long as the turn waits.
  while (chat.isRunning(id)) {
    const pending = (await repo.getRow(id))?.pending;
    const [answer] = left.answers;
    if (pending && answer && chat.respond(id, pending.id, answer)) {
      cards.push(pending.payload);
      left.answers.shift();
    }
    // Gives the event loop back to the turn, which runs in the same process.
    await sleep(1);
  }
  const results = (await trial.lines(id)).filter((line) => line.startsWith("tool result:"));
  return { ...trial, id, folder, cards, results };
}

// The same edit is tried twice: refused before the approval and carried out after it. "Milk" must
// still be in the file for the second one to match.
test("a session leaves plan mode when the person approves, and then changes files", async () => {
  const edit = { file_path: "notes.md", old_string: "Milk", new_string: "Bread" };
  const { folder, results, cards, repo, id } = await work(
    [
      callsTool("Edit", edit),
      callsTool("ExitPlanMode", { plan: "Buy bread instead." }),
      callsTool("Edit", edit),
    ],
    [{ behavior: "allow", mode: "acceptEdits" }],
  );
  expect(cards).toMatchObject([
    { toolName: "ExitPlanMode", input: { plan: "Buy bread instead." } },
  ]);
  // "lan mode" leaves out the first letter, so it matches with a capital or a small p.
  expect(results).toEqual([
    expect.stringContaining("lan mode"),
    "tool result:The person approved the plan; the permission mode is now Accept edits. File edits are accepted automatically. Start implementing it, and keep the task list current.",
    expect.stringContaining("Edited notes.md"),
  ]);
  expect(await readFile(join(folder.root, "notes.md"), "utf8")).toBe("Bread\n");
  expect((await repo.getRow(id))?.permissionMode).toBe("acceptEdits");
});

// The answer " SQLite " has spaces around it on purpose: the result must show the label without
// them.
test("a session asks the person, keeps its task list and shows a file", async () => {
  const question = {
    question: "Which database?",
    header: "Database",
    options: [
      { label: "SQLite", description: "One file" },
      { label: "Postgres", description: "A server" },
    ],
    multiSelect: false,
  };
  const todos = [{ content: "Choose", status: "completed" }];
  const { results, repo, id, told } = await work(
    [
      callsTool("AskUser", { questions: [question] }),
      callsTool("TodoWrite", { todos }),
      callsTool("artifact", { file_path: "notes.md" }),
    ],
    [{ answers: { "Which database?": " SQLite " } }],
  );
  expect(results).toEqual([
    'tool result:The person answered:\n"Which database?" = "SQLite"\nContinue with these answers in mind.',
    "tool result:Task list updated: everything is done.",
    "tool result:Showing notes.md beside the conversation (version 1).",
  ]);
  expect((await repo.getRow(id))?.todos).toEqual(todos);
  expect(told("artifact")).toMatchObject([{ artifact: { type: "markdown", title: "notes.md" } }]);
});

// The command would sleep for 100 seconds, so the turn can only go on at once because it runs in
// the background. The two answers let the plan and then the command through.
test("commands in the background stand in the session's task list, where they can be stopped", async () => {
  const { chat, id, results } = await work(
    [
      callsTool("ExitPlanMode", { plan: "Wait." }),
      callsTool("Bash", { command: "sleep 100", run_in_background: true, description: "Waits" }),
      callsTool("TaskStop", { all: true, task_id: "nothing" }),
    ],
    [{ behavior: "allow" }, { behavior: "allow" }],
  );
  // One call both stops everything and names an unknown task, and its result has a line for each.
  // The id is made while the test runs, so it is read from the list, where a stopped task stays.
  expect(results.at(-1)).toBe(
    `tool result:Stopped Waits.\nThere is no background task nothing. Running: ${chat.tasks.list(id)[0]?.id}.`,
  );
  expect(chat.tasks.list(id)).toMatchObject([{ title: "Waits", status: "stopped" }]);
});
