import type { Workspace } from "../../workspaces/workspace.ts";

export type SearchedFolder = Pick<Workspace, "runner" | "root" | "pathSep">;

/** Shows paths, also those that a line begins with, relative to the root where they lie below it. */
export function belowRoot({ root, pathSep }: SearchedFolder): (path: string) => string {
  const prefix = root.endsWith(pathSep) ? root : root + pathSep;
  return (path) => (path.startsWith(prefix) ? path.slice(prefix.length) : path);
}
