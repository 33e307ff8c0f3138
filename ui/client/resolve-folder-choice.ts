import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { byLastUsed } from "./by-last-used.ts";

/** Where a new session works: in a folder of the person's, or in a new empty one. */
export type FolderChoice =
  | { readonly kind: "folder"; readonly workspace: WorkspaceSummary }
  /** On this computer, or on an SSH host. */
  | { readonly kind: "none"; readonly host: string | null };

/**
 * What the person's wish comes to. Without a `scratchHost`, which is null for this computer, no
 * empty folder can be made.
 */
export function resolveFolderChoice(
  folders: readonly WorkspaceSummary[],
  wanted?: string,
  scratchHost?: string | null,
): FolderChoice | undefined {
  const empty: FolderChoice | undefined =
    scratchHost === undefined ? undefined : { kind: "none", host: scratchHost };
  if (wanted === "none" && empty) return empty;
  const usable = byLastUsed(
    folders.filter(({ available, scratch }) => available && (!scratch || empty)),
  );
  const named = usable.find(({ id }) => id === wanted);
  if (named) return { kind: "folder", workspace: named };
  const [newest] = usable;
  return newest && !newest.scratch ? { kind: "folder", workspace: newest } : empty;
}
