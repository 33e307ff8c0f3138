/*
 * Covers how file changes are shown: waiting Write and Edit calls against a trial workspace, the
 * folding of long comparisons, and the undoing of past edits. The previews are written as compact
 * strings of a state and its rows, so that one line shows a whole case.
 */
import { expect, test } from "vitest";
import { trialWorkspace } from "../../workspaces/trial-workspace.ts";
import { changePreview, editedPreview, editPosition } from "./change-preview.ts";
import { changeRows } from "./change-rows.ts";
import { unapplyEdit } from "./undo-edit.ts";

const edit = (file_path: string, old_string: string, new_string: string, replace_all = false) => ({
  file_path,
  old_string,
  new_string,
  replace_all,
});

test("a waiting call is shown against the file as it is now", async () => {
  const files = { "crlf.txt": "a\r\nb\r\n", "open.txt": "a\nb", "data.bin": Buffer.from([0]) };
  const { runner } = await trialWorkspace(files);
  // Gives, for example, "ready context:a remove:b add:c"; without rows only the state remains.
  const preview = async (name: string, input: unknown) => {
    const { state, rows } = await changePreview(runner, { name, input });
    return `${state} ${rows.map(({ kind, text }) => `${kind}:${text}`).join(" ")}`.trim();
  };
  const write = (file_path: string, content?: string) => preview("Write", { file_path, content });

  expect(await write("new.txt", "a\nb\n")).toBe("new add:a add:b");
  // The line endings differ, so both lines count as changed, though the rows show the same text
  // because the carriage return is taken off.
  expect(await write("crlf.txt", "a\nb\n")).toBe("ready remove:a remove:b add:a add:b");
  // Only the last line differs, by its missing line break.
  expect(await write("open.txt", "a\nb\n")).toBe("ready context:a remove:b add:b");
  expect(await write("data.bin", "a")).toBe("binary");
  // A Write without content can't be shown, even for a file that doesn't exist yet.
  expect(await write("new.txt")).toBe("unreadable");
  expect(await write("/elsewhere", "a")).toBe("unreadable");
  expect(await preview("Edit", edit("open.txt", "b", "c"))).toBe("ready context:a remove:b add:c");
  expect(await preview("Edit", edit("open.txt", "gone", "c"))).toBe("stale");
  expect(await editPosition(runner, edit("open.txt", "b", "c"))).toMatchObject({ line: 2 });
  expect(await editPosition(runner, edit("open.txt", "gone", "c"))).toBeUndefined();
  expect(await editPosition(runner, null)).toBeUndefined();
  expect(await editedPreview(runner, edit("gone.txt", "a", "b"), undefined)).toEqual({
    state: "missing",
    rows: [],
  });
});

test("a long text is compared as a short one is", async () => {
  // Far more lines than the 5,000 rows that are kept, so this goes through folding as well.
  const text = "a\n".repeat(60_000);
  const { runner } = await trialWorkspace({ "long.txt": text });
  const input = { file_path: "long.txt", content: `${text}b\n` };
  const { state, rows } = await changePreview(runner, { name: "Write", input });
  expect(state).toBe("ready");
  // The line numbers still count the folded lines, and the added line has no oldLine.
  expect(rows.slice(-2)).toEqual([
    { kind: "context", text: "a", line: 60_000, oldLine: 60_000 },
    { kind: "add", text: "b", line: 60_001 },
  ]);
});

test("a long file is folded evenly around its changes", () => {
  const lines = Array.from({ length: 3_000 }, (_, index) => `${index + 1}\n`);
  const after = lines.with(1_499, "changed\n").join("");
  const rows = changeRows(lines.join(""), after, 10);
  expect(rows.map(({ kind, text }) => (kind === "hunk" ? text : kind)).join(", ")).toBe(
    "1,495 lines not shown, context, context, context, context, remove, add, " +
      "context, context, context, context, 1,496 lines not shown",
  );
  expect(rows[1]).toEqual({ kind: "context", text: "1496", line: 1496, oldLine: 1496 });
  // More changes than there is room for.
  expect(changeRows("", "a\nb\nc\n", 2).map(({ text }) => text)).toEqual([
    "a",
    "b",
    "1 line not shown",
  ]);
});

test("a past edit is undone where it was made", () => {
  const text = "f(new)\n-\n-\ng(new)\n-\nf(new)\n";
  const undone = (place: { line: number; matches?: number; prefix?: string }, all = false) =>
    unapplyEdit(text, edit("f", "old", "new", all), { matches: 1, suffix: ")", ...place });
  expect(undone({ line: 6, prefix: "g(" })).toBe("f(new)\n-\n-\ng(old)\n-\nf(new)\n");
  expect(undone({ line: 5, prefix: "f(" })).toBe("f(new)\n-\n-\ng(new)\n-\nf(old)\n");
  // No match has this prefix, so the nearest line decides: 4 is one away from 3.
  expect(undone({ line: 3, prefix: "h(" })).toBe("f(new)\n-\n-\ng(old)\n-\nf(new)\n");
  expect(undone({ line: 1, matches: 3 }, true)).toBe(text.replaceAll("new", "old"));

  // A deletion leaves no new text to search for, so it can be undone only with its surroundings.
  // Empty ones given as such are enough; absent ones, as in the last case, are not.
  const deletion = edit("f", "b\n", "");
  expect(unapplyEdit("a\n", deletion, { line: 2, matches: 1, prefix: "", suffix: "" })).toBe(
    "a\nb\n",
  );
  expect(unapplyEdit("a\n", deletion, { line: 2, matches: 1 })).toBeUndefined();
});
