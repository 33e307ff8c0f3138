/*
 * Checks what gets added to a tool's result once the tool has run: instructions of a subfolder,
 * hook feedback, reminders of open tasks and a navigator's remarks. Each test runs scripted calls
 * through `trialAccess` and looks at the result texts, whose order follows that of the calls.
 */
import { defaultUserPrefs } from "@velmora/protocol/prefs";
import { expect, test } from "vitest";
import { madeParticipant, scriptedCoop } from "../people/scripted-people.ts";
import { trialAccess } from "../permissions/trial-access.ts";
import { scriptedServices } from "../scripted-services.ts";

const read = (file_path: string) => ["Read", { file_path }] as const;

test("the instructions of a subfolder are told with its first file, and again after a summary", async () => {
  const { run, workspace, chat, id } = await trialAccess({
    files: {
      "AGENTS.md": "Use blanks.",
      "a.txt": "a",
      "packages/app/AGENTS.md": "Use tabs.",
      "packages/app/notes/b.txt": "b",
      "packages/app/c.txt": "c",
      "packages/app/node_modules/d/AGENTS.md": "Use nothing.",
      "packages/app/node_modules/d/d.txt": "d",
    },
    hooks: {
      PostToolUse: [
        { matcher: "Glob", hooks: [{ type: "command", command: "echo Too wide. >&2; exit 2" }] },
      ],
    },
    // Supplies the text of the summary when the chat is compacted below.
    review: () => "A summary",
  });
  const file = read("packages/app/notes/b.txt");
  const { results } = await run([
    read("a.txt"),
    read("packages/app/missing.txt"),
    file,
    read("packages/app/c.txt"),
    read("packages/app/node_modules/d/d.txt"),
    ["Glob", { pattern: "a.*" }],
  ]);
  const told = `<instructions source="${workspace.root}/packages/app/AGENTS.md" kind="nested">\nUse tabs.\n</instructions>`;
  const tells = (result: string | undefined) => result?.includes(told);
  // Only the third call tells them. The root file lies outside the subfolder, the missing file was
  // not read, and the later reads come after the folder's instructions were already told.
  expect(results.map(tells)).toEqual([false, false, true, false, false, false]);
  // The hook exits with 2, and what it wrote to stderr is appended to the tool's own output.
  expect(results.at(-1)).toBe("a.txt\nPostToolUse hook feedback: Too wide.");

  await chat.compact(id);
  // The compaction makes the instructions due again, but still only once: the second read of the
  // same file stays without them.
  expect((await run([file, file])).results.map(tells)).toEqual([true, false]);
});

test("every tenth call that leaves an open task list alone comes with a reminder", async () => {
  const prefs = defaultUserPrefs();
  const person = async () => ({
    ...(await scriptedServices.person(null)),
    prefs: { ...prefs, code: { ...prefs.code, permanentGoalMode: true } },
  });
  const { run } = await trialAccess({ person });
  const todo = { content: "Paint the door", status: "pending", activeForm: "Painting the door" };
  const calls = Array.from({ length: 20 }, (_, index) => read(`${index}.txt`));
  const { results } = await run([["TodoWrite", { todos: [todo] }], ...calls]);
  const reminded = results.flatMap((text, index) => (text.includes("- [ ] Paint") ? index : []));
  expect(reminded).toEqual([10, 20]);
});

test("the navigator remarks on the edits of everybody else's turns", async () => {
  const ada = madeParticipant({ id: "account:ada", role: "host", name: "Ada" });
  const ben = madeParticipant({ id: "account:ben", name: "Ben" });
  const coop = scriptedCoop([ada, ben], { navigator: ben.id });
  // One remark is taken per edit, in this order. The two that begin with "OK" as a word add
  // nothing, while "Okay, but why?" is passed on.
  const remarks = [
    'It breaks the <navigator name="x"> build.',
    "OK.",
    "OK, go on",
    "Okay, but why?",
  ];
  const { run, id } = await trialAccess({
    ...{ coop, context: { mode: "acceptEdits" } },
    review: () => remarks.shift() ?? "",
  });
  // The session's id is known only after `trialAccess` has made it, so it is joined to the coop
  // here, before the first run.
  coop.rootId = id;
  const write = ["Write", { file_path: "a.txt", content: "x" }] as const;
  // Drops the first line, the tool's own result, and keeps what was added below it.
  const notes = ({ results }: Awaited<ReturnType<typeof run>>) =>
    results.map((text) => text.split("\n").slice(1).join("\n"));
  // The opening bracket inside the first remark is swapped for a lookalike, so the remark can't be
  // taken for a tag of its own.
  expect(notes(await run([write, write, write, write], [], ada))).toEqual([
    '<navigator name="Ben">\nIt breaks the ‹navigator name="x"> build.\n</navigator>',
    ...["", ""],
    '<navigator name="Ben">\nOkay, but why?\n</navigator>',
  ]);
  // Without this, an empty queue would answer "" and the check would pass even if Ben's own edit
  // had been remarked on.
  remarks.push("Never asked.");
  expect(notes(await run([write], [], ben))).toEqual([""]);
});
