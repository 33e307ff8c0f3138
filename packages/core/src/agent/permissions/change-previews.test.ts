/*
 * Takes an Edit and a Bash call through approval in one turn, reading each card's preview while it
 * waits and again by call id after the turn.
 */
import { expect, test } from "vitest";
import { ALLOW, trialAccess } from "./trial-access.ts";

test("people see what a waiting call changes, and afterwards what it changed", async () => {
  const { run, chat, repo, id, heard, told } = await trialAccess({ files: { "a.txt": "one\n" } });
  const edit = { file_path: "a.txt", old_string: "one", new_string: "two" };
  const running = run(
    [
      ["Edit", edit],
      ["Bash", { command: "date" }],
    ],
    null,
  );
  // The preview has to be read before the answer: once respond has settled a card, its id yields
  // null.
  const answerCard = async (times: number) => {
    await heard("pending", times);
    const card = told("pending").at(-1)?.pending?.id ?? "";
    const preview = await chat.changePreview(id, card);
    chat.respond(id, card, ALLOW);
    expect(await chat.changePreview(id, card)).toBeNull();
    return preview;
  };
  const rows = [
    { kind: "remove", text: "one", line: 1 },
    { kind: "add", text: "two", line: 1 },
  ];
  expect(await answerCard(1)).toEqual({ state: "ready", rows });
  // A shell command has no rows to show, so its open card is unreadable, whereas editPreview below
  // gives null for it.
  expect(await answerCard(3)).toEqual({ state: "unreadable", rows: [] });
  await running;

  const calls = (await repo.branch(id)).messages
    .flatMap(({ parts }) => parts)
    .flatMap((part) => (part.type === "tool_call" ? [part.id] : []));
  const previews = await Promise.all(calls.map((callId) => chat.editPreview(id, callId)));
  expect(previews).toEqual([{ state: "ready", rows }, null]);
});
