import type { SessionSummary } from "@velmora/protocol/domain";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";

/** The search parameters with which a new session begins in a place. */
export interface NewSessionPlace {
  readonly workspace?: string;
  readonly host?: string;
  readonly group?: string;
}

export interface FolderSection {
  readonly label: string;
  readonly workspace: WorkspaceSummary | null;
  readonly scratch: boolean;
  /** Null where no session can begin. */
  readonly start: NewSessionPlace | null;
  readonly sessions: SessionSummary[];
}

/** The folder of the newest session first; all folders made for one session each are one section. */
export function groupSessionsByFolder(
  sessions: readonly SessionSummary[],
  workspaces: readonly WorkspaceSummary[],
): FolderSection[] {
  const folders = new Map(workspaces.map((workspace) => [workspace.id, workspace]));
  const sections = new Map<string, FolderSection>();
  for (const session of sessions.toSorted((a, b) => b.updatedAt - a.updatedAt)) {
    const folder = folders.get(session.workspaceId ?? "");
    const key = folder?.scratch ? "scratch" : `folder:${folder?.id ?? ""}`;
    const section = sections.get(key) ?? emptySection(folder);
    sections.set(key, section);
    section.sessions.push(session);
  }
  return [...sections.values()];
}

function emptySection(folder: WorkspaceSummary | undefined): FolderSection {
  const sessions: SessionSummary[] = [];
  if (!folder) {
    return { label: "Ungrouped", workspace: null, scratch: false, start: null, sessions };
  }
  if (folder.scratch) {
    const start = { workspace: "none", ...(folder.host && { host: folder.host }) };
    return { label: "No folder", workspace: null, scratch: true, start, sessions };
  }
  const start = folder.available ? { workspace: folder.id } : null;
  return { label: folder.name, workspace: folder, scratch: false, start, sessions };
}
