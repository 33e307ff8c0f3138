/*
 * Searches file contents through the runner and turns the result into text for the model. The
 * input is first put right where the output mode landed in the wrong field, then mapped to the
 * runner's names and sent with a time limit. What comes back is laid out according to the mode,
 * cut to a maximum length and followed by any notes. The mode chosen at the start therefore
 * decides the request, the layout and the wording for an empty result.
 */
import type { RunnerResult } from "@velmora/protocol/runner";
import {
  filesFound,
  matchingLines,
  NO_FILES_FOUND,
  NO_MATCHES_FOUND,
} from "@velmora/protocol/tool-texts";
import { z } from "zod";
import { cutText } from "../../cut-text.ts";
import { type AgentTool, type ToolDescribeContext, textOutput } from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";
import { modelText } from "../model-text.ts";
import { belowRoot, type SearchedFolder } from "./below-root.ts";

const MAX_GREP_CHARS = 30_000;
/** Other searches of the folder wait for their turn meanwhile. */
const SEARCH_MS = 30_000;

/**
 * The same values check the field in Input and recognise a mode that was put into type.
 */
const OutputMode = z.enum(["content", "files_with_matches", "count"]);
type OutputMode = z.infer<typeof OutputMode>;

const contextLines = (where: string) =>
  z.int().min(0).optional().describe(`Lines to show ${where} each match (content mode).`);

const Input = z.object({
  pattern: z
    .string()
    .describe("A regular expression; escape braces and parentheses that are meant literally."),
  path: z.string().optional().describe("The file or folder to search; leave it out for the root."),
  glob: z
    .string()
    .optional()
    .describe(
      'Only files that match, such as "*.ts". Several patterns stand between spaces; one that begins with "!" excludes.',
    ),
  type: z
    .string()
    .optional()
    .describe("Only files of one type: ts, js, py, go, rust, java, md, json and others."),
  output_mode: OutputMode.optional().describe(
    "files_with_matches (the default): the files' paths; content: the matching lines; count: the matches in each file.",
  ),
  "-i": z.boolean().optional().describe("Ignore upper and lower case."),
  "-n": z.boolean().optional().describe("Show line numbers (content mode, default true)."),
  "-A": contextLines("after"),
  "-B": contextLines("before"),
  "-C": contextLines("before and after"),
  multiline: z
    .boolean()
    .optional()
    .describe('Patterns may span lines, and "." also matches line breaks.'),
  head_limit: z
    .int()
    .min(0)
    .optional()
    .describe("Return at most this many lines (content mode) or entries (other modes)."),
});
type Input = z.infer<typeof Input>;

export function createGrepTool(workspace: SearchedFolder, limitMs = SEARCH_MS): AgentTool {
  const shown = belowRoot(workspace);
  return defineTool({
    name: "Grep",
    description: describeGrep,
    input: Input,
    compactExample: { pattern: "<regular expression>", path: "<folder>" },
    readOnly: true,
    run: async (given, { signal }) => {
      const { input, note } = withModeInItsField(given);
      const { output_mode: mode = "files_with_matches" } = input;
      // -A and -B win over -C, and because ?? keeps a 0, -C 3 with -B 0 shows no lines before a
      // match and three after it. Line numbers are on unless -n is false.
      const search = {
        pattern: modelText(input.pattern),
        path: input.path,
        glob: input.glob,
        type: input.type,
        outputMode: mode === "files_with_matches" ? ("files" as const) : mode,
        caseInsensitive: input["-i"],
        lineNumbers: input["-n"] ?? true,
        before: input["-B"] ?? input["-C"],
        after: input["-A"] ?? input["-C"],
        multiline: input.multiline,
        headLimit: input.head_limit,
      };
      // Either signal stops the search: the caller's own, or the one that fires after limitMs.
      const timeUp = AbortSignal.timeout(limitMs);
      const options = { signal: AbortSignal.any([signal, timeUp]) };
      const found = await workspace.runner.call("fs.grep", search, options).catch((error) => {
        // The time limit is blamed only when it fired and the caller didn't cancel. A cancelled
        // call keeps its own error, and so does a search that failed before the time was up.
        throw timeUp.aborted && !signal.aborted ? new Error(TOO_LONG) : error;
      });
      if (found.numFiles === 0) {
        const nothing = mode === "files_with_matches" ? NO_FILES_FOUND : NO_MATCHES_FOUND;
        return textOutput(`${nothing}.${note}`);
      }
      const whole = findings(mode, found, shown);
      const text = cutAtLine(whole);
      // Results can be cut twice, by the runner or by cutAtLine, and either one calls for the
      // note.
      const isCut = found.truncated || text.length < whole.length;
      // Both notes are added after the cut, so they can't be lost to it; the answer may be longer
      // than MAX_GREP_CHARS by their length.
      return textOutput(text + (isCut ? CUT_NOTE : "") + note);
    },
  });
}

const TOO_LONG =
  "The search took too long and was stopped. Use a simpler pattern, without a repetition inside a repeated group, or narrow it with path, glob or type.";

const CUT_NOTE =
  "\n\n[Results truncated. Narrow the search with path, glob or type, or set head_limit.]";

/** Models put the output mode into `type` now and then. */
function withModeInItsField(input: Input): { readonly input: Input; readonly note: string } {
  // A missing type, or a real one such as "ts", isn't a mode, so the input goes through unchanged.
  const { data: mode } = OutputMode.safeParse(input.type);
  // With type "content" and no output_mode, content becomes the mode. If output_mode is "count" as
  // well, the two disagree and the input stays as it is.
  if (!mode || (input.output_mode ?? mode) !== mode) return { input, note: "" };
  // type has to be cleared, or the mode's name would still be sent as a file type to filter by.
  return {
    input: { ...input, type: undefined, output_mode: mode },
    note: `\n\n(\`type\` filters by file type, such as ts or py; "${mode}" was used as output_mode.)`,
  };
}

/**
 * A list that the result doesn't have counts as empty, so each mode can use its own without a
 * check.
 */
function findings(
  mode: OutputMode,
  { files = [], lines = [], counts = [], numFiles, numMatches }: RunnerResult<"fs.grep">,
  shown: (path: string) => string,
): string {
  switch (mode) {
    case "content":
      return lines.map(shown).join("\n");
    case "count": {
      const entries = counts.map(({ path, count }) => `${shown(path)}:${count}`);
      // The totals come from the runner's figures, not from adding up the entries shown.
      return `${entries.join("\n")}\n\n${matchingLines(numMatches, numFiles)}`;
    }
    case "files_with_matches":
      return `${filesFound(numFiles)}\n${files.map(shown).join("\n")}`;
  }
}

function cutAtLine(text: string): string {
  if (text.length <= MAX_GREP_CHARS) return text;
  // Ending at a line break keeps the last line whole. If the first line alone is longer than the
  // limit, there is no break to end at, and the text is cut inside that line.
  const lineEnd = text.lastIndexOf("\n", MAX_GREP_CHARS);
  return lineEnd > 0 ? text.slice(0, lineEnd) : cutText(text, MAX_GREP_CHARS);
}

function describeGrep({ tier, has }: ToolDescribeContext): string {
  if (tier === "compact") {
    return descriptionLines(
      "Searches the contents of files with a regular expression.",
      '- Lists the matching files; output_mode "content" shows the lines.',
      "- Narrow the search with path or glob.",
    );
  }
  return descriptionLines(
    "Searches the contents of files with a regular expression in ripgrep syntax. Files that .gitignore names are skipped.",
    has("Bash") && "- Use Grep instead of grep or rg in the shell.",
    '- output_mode: "files_with_matches" (the default) lists the files, the newest first; "content" shows the matching lines, with -n for line numbers and -A, -B or -C for the lines around them; "count" gives totals per file.',
    "- Narrow the search with glob or type, and cap it with head_limit.",
    "- Escape braces and parentheses that are meant literally (interface\\{\\}). Set multiline for patterns that span lines.",
    "- Independent searches can share one message; they run together.",
  );
}
