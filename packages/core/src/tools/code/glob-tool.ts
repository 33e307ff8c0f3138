/*
 * Finds files by a glob pattern and returns their paths as one text. The runner does the search
 * and applies the limit; the tool converts the pattern, passes each path through belowRoot's
 * function and adds a note when the list was cut. No match is an ordinary answer, not an error.
 */
import { NO_FILES_FOUND } from "@velmora/protocol/tool-texts";
import { z } from "zod";
import { type AgentTool, type ToolDescribeContext, textOutput } from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";
import { modelText } from "../model-text.ts";
import { belowRoot, type SearchedFolder } from "./below-root.ts";

/**
 * The descriptions below write this number out as 100, so they have to change along with it.
 */
const GLOB_LIMIT = 100;

const Input = z.object({
  pattern: z.string().describe("The glob pattern; ** matches any number of folders."),
  path: z.string().optional().describe("The folder to search; leave it out for the root."),
});

export function createGlobTool(workspace: SearchedFolder): AgentTool {
  const shown = belowRoot(workspace);
  return defineTool({
    name: "Glob",
    description: describeGlob,
    input: Input,
    compactExample: { pattern: "<glob pattern>" },
    readOnly: true,
    run: async ({ pattern, path: cwd }, { signal }) => {
      // Only the pattern goes through modelText; the folder is handed on as it was given, and
      // undefined means the root.
      const search = { pattern: modelText(pattern), cwd, limit: GLOB_LIMIT };
      const { files, truncated } = await workspace.runner.call("fs.glob", search, { signal });
      if (files.length === 0) return textOutput(`${NO_FILES_FOUND}.`);
      const text = files.map(shown).join("\n");
      if (!truncated) return textOutput(text);
      return textOutput(
        `${text}\n\n[Only the ${GLOB_LIMIT} most recently modified matches are shown. Use a more specific pattern or path.]`,
      );
    },
  });
}

/**
 * A line about another tool appears only if the model has that tool, so it isn't sent to one that
 * it can't call.
 */
function describeGlob({ tier, has }: ToolDescribeContext): string {
  if (tier === "compact") {
    return "Finds files by name pattern, such as src/**/*.ts: the newest first, at most 100 paths.";
  }
  return descriptionLines(
    "Finds files by path pattern, such as **/*.ts or src/**/test-*.py.",
    "- Returns paths relative to the root, the most recently changed first, at most 100. Files that .gitignore names are skipped.",
    has("Grep")
      ? "- For when you roughly know the file's name. To search inside files, use Grep."
      : "- For when you roughly know the file's name.",
    has("Agent") && "- Leave open-ended exploration that takes many rounds to a sub-agent (Agent).",
    '- To search from the root, leave path out; never send an empty string or "null".',
  );
}
