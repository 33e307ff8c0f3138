/*
 * Lets extensions be read from the machine where a workspace is open, by passing file requests on
 * to its runner.
 */
import { readText } from "../workspaces/read-text.ts";
import type { Workspace } from "../workspaces/workspace.ts";
import type { ExtensionFs } from "./extension-source.ts";

/** The machine on which a folder is open. */
export function workspaceFs({
  runner,
  pathSep,
}: Pick<Workspace, "runner" | "pathSep">): ExtensionFs {
  return {
    sep: pathSep,
    list: async (path) => {
      try {
        const { entries } = await runner.call("fs.list", { path, depth: 1 });
        return entries.map(({ name }) => name);
      } catch {
        // A folder that can't be listed counts as empty, whereas `realpath` passes its failure on
        // to the caller.
        return [];
      }
    },
    read: (path, refused) => readText(runner, path, refused),
    realpath: async (path) => (await runner.call("fs.stat", { path })).path,
  };
}
