/*
 * Builds the tool that creates a file or replaces its whole content. A call cleans the text, lets
 * the checkpoint run, writes through the workspace's runner and reports whether the file was new
 * and how many lines it has. The description is made apart from that, to suit the model's tier and
 * the tools it has.
 */
import { FILE_CREATED, FILE_UPDATED } from "@velmora/protocol/tool-texts";
import { z } from "zod";
import type { WorkspaceRunner } from "../../workspaces/workspace.ts";
import { type AgentTool, type ToolDescribeContext, textOutput } from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";
import { modelText } from "../model-text.ts";
import { FilePath } from "./file-path.ts";
import type { Checkpoint } from "./file-tools.ts";
import { plural, splitLines } from "./text-lines.ts";

const Input = z.object({
  file_path: FilePath,
  content: z.string().describe("The complete new contents of the file."),
});

/**
 * Without a checkpoint the tool writes straight away.
 */
export function createWriteTool(
  runner: Pick<WorkspaceRunner, "call">,
  checkpoint?: Checkpoint,
): AgentTool {
  return defineTool({
    name: "Write",
    description: describeWrite,
    input: Input,
    compactExample: { file_path: "<path>", content: "<the complete file content>" },
    readOnly: false,
    run: async ({ file_path: path, content: written }, context) => {
      const content = modelText(written);
      // Awaited before the write, so that the checkpoint still finds the file as it was. If it
      // throws, nothing is written.
      await checkpoint?.(context, path);
      const { signal } = context;
      // `mkdirp` keeps the promise of the description that missing parent folders are created.
      const file = { path, content, mkdirp: true };
      const { created } = await runner.call("fs.write", file, { signal });
      // Counts the text as written, not as the model sent it. A line break at the end adds no
      // line: "a\nb\n" gives "2 lines", and empty content "0 lines".
      const length = plural(splitLines(content).length, "line");
      return textOutput(`${created ? FILE_CREATED : FILE_UPDATED} ${path} (${length}).`);
    },
  });
}

/**
 * Edit is mentioned only if the model has it, so that the text never sends it to a tool it can't
 * call.
 */
function describeWrite({ tier, has }: ToolDescribeContext): string {
  if (tier === "compact") {
    return descriptionLines(
      "Creates a file or replaces it. content is the complete file.",
      has("Edit") && "- To change an existing file, use Edit.",
    );
  }
  return descriptionLines(
    "Creates a file, or replaces all that is in it. Missing parent folders are created.",
    has("Edit")
      ? "- Use it for new files and complete rewrites. For partial changes use Edit, which sends only the change."
      : "- Use it for new files and complete rewrites.",
    "- Read an existing file before you overwrite it.",
    "- Don't create documentation or README files unless the person asked for them.",
  );
}
