import path from "node:path";
import { flavorOfSep } from "../fs/path-ops.ts";
import type { ExtensionKind } from "./extension-source.ts";

interface Place {
  readonly folder: string;
  readonly sep: string;
  /** Claude Code's folders count too. */
  readonly claudeCode: boolean;
}

/** Where the folder that people work in may hold definitions. */
export function projectRoots({ folder, sep, claudeCode }: Place, kind: ExtensionKind): string[] {
  const folders = [".velmora", ...sharedFolders(kind, claudeCode)];
  return folders.map((name) => [folder, name, kind].join(sep));
}

/** Where a home folder may; the app's own folder there is only read with `ownFolder`. */
export function homeRoots(
  { folder, sep, claudeCode }: Place,
  kind: ExtensionKind,
  ownFolder: boolean,
): string[] {
  const folders = [...(ownFolder ? [".velmora"] : []), ...sharedFolders(kind, claudeCode)];
  return folders.map((name) => path[flavorOfSep(sep)].join(folder, name, kind));
}

/** Folders that other agents read as well. */
function sharedFolders(kind: ExtensionKind, claudeCode: boolean): string[] {
  return [...(kind === "skills" ? [".agents"] : []), ...(claudeCode ? [".claude"] : [])];
}
