import type { WorkspaceEntry } from "@velmora/protocol/workspace-view";
import type { Workspace } from "../workspace.ts";
import { relativePath } from "./relative-path.ts";

const names = new Intl.Collator();

/** What lies in a folder, folders first, without what git ignores. The empty text is the root. */
export async function listDir(workspace: Workspace, dir: string): Promise<WorkspaceEntry[]> {
  const { entries } = await workspace.runner.call("fs.list", {
    path: dir || ".",
    depth: 1,
    respectGitignore: true,
  });
  return entries
    .filter(({ name }) => name !== ".git")
    .map(({ name, path, type, size }) => ({
      name,
      path: relativePath(workspace, path),
      kind: type,
      size,
    }))
    .sort(
      (a, b) =>
        Number(b.kind === "dir") - Number(a.kind === "dir") || names.compare(a.name, b.name),
    );
}
