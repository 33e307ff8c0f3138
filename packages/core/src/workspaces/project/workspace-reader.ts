/*
 * Turns the file access that instruction loading needs into calls to the folder's runner, with a
 * failed listing counting as an empty one.
 */
import { RUNNER_ANCESTOR_NAMES } from "@velmora/protocol/runner";
import { type InstructionReader, readAncestors } from "../../prompts/instruction-files.ts";
import { readText } from "../read-text.ts";
import type { Workspace } from "../workspace.ts";

const MAX_RULE_FILES = 200;

/** Reads a folder's instruction files, on whichever machine it lies. */
export function workspaceReader({ runner }: Pick<Workspace, "runner">): InstructionReader {
  return {
    read: (path) => readText(runner, path),
    readAncestors: (from, names) => {
      const request = async (asked: readonly string[]) => {
        // Names outside the runner's own list are left out of the request, and the rest go in that
        // list's order, not the caller's.
        const known = RUNNER_ANCESTOR_NAMES.filter((name) => asked.includes(name));
        return (await runner.call("fs.readAncestors", { from, names: known })).files;
      };
      return readAncestors(request, names);
    },
    listMarkdown: async (folder) => {
      try {
        const pattern = { pattern: "**/*.md", cwd: folder, limit: MAX_RULE_FILES };
        return (await runner.call("fs.glob", pattern)).files;
      } catch {
        // Rule files are optional, so a folder that can't be listed doesn't stop the loading.
        return [];
      }
    },
  };
}
