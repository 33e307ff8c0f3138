/*
 * Swaps one piece of text in a workspace file, or each copy of it, and tells the model what
 * changed. A call goes through read, match, checkpoint and write in that order, and a failed check
 * ends it with an error text before anything is written. The result of matchEdit feeds the
 * refusals, the new content, the snippet and the edit place. The hash from the read travels with
 * the write, so a file that changed in between is left alone.
 */
import { RunnerErrorCode } from "@velmora/protocol/runner";
import { z } from "zod";
import { isRunnerError } from "../../workspaces/runner-failure.ts";
import type { WorkspaceRunner } from "../../workspaces/workspace.ts";
import { type AgentTool, type ToolDescribeContext, textOutput } from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";
import { modelText } from "../model-text.ts";
import {
  countOf,
  type EditMatch,
  editPlace,
  lineAt,
  matchEdit,
  SNIPPET_CONTEXT,
} from "./edit-match.ts";
import { FilePath } from "./file-path.ts";
import type { Checkpoint } from "./file-tools.ts";
import { clipLine, numberLines, splitLines } from "./text-lines.ts";

const Input = z.object({
  file_path: FilePath,
  old_string: z
    .string()
    .describe("The exact text to replace, without the line numbers that Read puts in front."),
  new_string: z.string().describe("What replaces it; it must differ from old_string."),
  replace_all: z
    .boolean()
    .optional()
    .describe("Replace every occurrence instead of exactly one (default false)."),
});

export function createEditTool(
  runner: Pick<WorkspaceRunner, "call">,
  checkpoint?: Checkpoint,
): AgentTool {
  return defineTool({
    name: "Edit",
    description: describeEdit,
    input: Input,
    compactExample: {
      file_path: "<path>",
      old_string: "<exact text from the file>",
      new_string: "<replacement text>",
    },
    readOnly: false,
    run: async ({ file_path: path, replace_all: replaceAll = false, ...input }, context) => {
      const { signal } = context;
      // Both strings are converted before they are compared, so two that differ only in the
      // escaping of a tag count as identical.
      const oldString = modelText(input.old_string);
      const newString = modelText(input.new_string);
      // An empty text must not get as far as matchEdit: countOf moves on by the length of the
      // text, so with length 0 it would never end.
      if (oldString === "") return refusal("old_string is empty. Use Write to create a file.");
      if (oldString === newString) {
        return refusal("old_string and new_string are identical; there is nothing to change.");
      }

      const file = await runner.call("fs.read", { path }, { signal });
      if (file.binary) return refusal(`${path} is a binary file and can't be edited.`);
      // The write replaces the whole file, so an edit of a partial read would drop the rest.
      if (file.truncated) return refusal(`${path} is too large to edit.`);
      const match = matchEdit(file.content, oldString, newString, replaceAll);
      const { count, updated } = match;
      if (count === 0) {
        const hint = tabHint(match.from, file.content);
        return refusal(
          `old_string was not found in ${path}. Read the file again and copy the text exactly, including whitespace and indentation.${hint}`,
        );
      }
      // Without replace_all, matchEdit has replaced just the first match in updated, so with two
      // or more matches that result must not be written.
      if (count > 1 && !replaceAll) {
        return refusal(
          `old_string matches ${count} places in ${path}. Extend old_string with neighbouring lines until it matches only one, or set replace_all to true to change all ${count}.`,
        );
      }

      // Comes after the refusals, so a refused edit makes no checkpoint, and is awaited before the
      // write, so one that fails stops the edit.
      await checkpoint?.(context, path);
      const change = { path, content: updated, expectSha256: file.sha256 };
      try {
        await runner.call("fs.write", change, { signal });
      } catch (error) {
        // Only a conflict over the hash becomes an answer that the model can act on; other
        // failures go up unchanged.
        if (!isRunnerError(error, RunnerErrorCode.Conflict)) throw error;
        return refusal("The file changed since it was read; read it again.");
      }
      const others = count > 1 ? ` (${count} replacements; the first is shown)` : "";
      // The place is worked out in the content as it was before the edit, while the snippet shows
      // the lines after it.
      return {
        ...textOutput(`Edited ${path}${others}:${match.note}\n${snippet(file.content, match)}`),
        edit: editPlace(file.content, match.at, match.from.length, count),
      };
    },
  });
}

const refusal = (sentence: string) => textOutput(sentence, true);

/** The change in the updated file, with the lines around it. */
function snippet(content: string, { at, to, updated }: EditMatch): string {
  // The text before the first match is the same in both versions, so a line number from the old
  // content also fits the updated one.
  const changed = lineAt(content, at);
  const first = Math.max(1, changed - SNIPPET_CONTEXT);
  const last = changed + countOf(to, "\n") + SNIPPET_CONTEXT;
  return numberLines(
    splitLines(updated)
      .slice(first - 1, last)
      .map(clipLine),
    first,
  );
}

/** Models take the tab behind Read's line numbers for part of the line. */
function tabHint(from: string, content: string): string {
  const lines = from.split("\n");
  const withoutTabs = lines.map((line) => line.slice(1)).join("\n");
  // slice(1) drops whatever character comes first, so each line must be known to begin with a tab.
  // The check for an empty text is needed because includes("") is true for any content.
  const isHint =
    lines.every((line) => line.startsWith("\t")) &&
    withoutTabs !== "" &&
    content.includes(withoutTabs);
  return isHint
    ? " It matches without the tab at the start of each line: in Read's output that tab only separates the line number from the line, so leave it out of old_string and new_string unless the file is indented with tabs."
    : "";
}

function describeEdit({ tier }: ToolDescribeContext): string {
  if (tier === "compact") {
    return descriptionLines(
      "Replaces one exact piece of text in a file.",
      "- old_string: copied from the file without line numbers; it must occur only once.",
      "- new_string: the replacement.",
      "- If it fails, read the file again and copy a smaller piece.",
    );
  }
  return descriptionLines(
    "Replaces one exact piece of text in a file.",
    "- Read the file in this session before you edit it.",
    "- old_string must match the file character for character, with its indentation and without Read's line number and tab, and must occur exactly once; otherwise the call fails. Add a neighbouring line to make it unique, or set replace_all to change every copy, such as for a rename.",
    "- Keep old_string to the few lines that pin the place. new_string must differ from it.",
    '- After "not found", read the file again and copy a smaller exact piece instead of sending the same text again.',
    '- Line endings are taken care of: write "\\n".',
    "- For several changes in one file, make several Edit calls, which may share a message and apply in order, or one Write.",
  );
}
