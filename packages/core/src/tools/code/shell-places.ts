import type { Workspace } from "../../workspaces/workspace.ts";

type Folder = Pick<Workspace, "shellFor">;

/** By shell id, where each shell of a folder was last seen; null once nobody can tell. */
const places = new WeakMap<Folder, Map<string, string | null>>();

/** A command has left the shell there. Null: it was broken off, and may have moved before. */
export function shellMoved(folder: Folder, shellId: string, place: string | null): void {
  const known = places.get(folder) ?? new Map<string, string | null>();
  places.set(folder, known.set(shellId, place));
}

/** Undefined for a shell that has run nothing yet, and so stands in the folder's root. */
export const shellPlace = (folder: Folder, shellId: string): string | null | undefined =>
  places.get(folder)?.get(shellId);
