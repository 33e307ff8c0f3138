import type { WorkspaceSummary } from "@velmora/protocol/workspaces";

/** What a folder is called where a conversation shows it. */
export function workspaceLabel({
  scratch,
  kind,
  host,
  root,
  name,
}: Pick<WorkspaceSummary, "scratch" | "kind" | "host" | "root" | "name">): string {
  if (scratch) return "No folder";
  return kind === "ssh" ? `${host}:${root}` : name;
}
