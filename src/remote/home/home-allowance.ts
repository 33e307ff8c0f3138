import path from "node:path";
import { homeRoots } from "@velmora/core/extensions/extension-roots";
import { EXTENSION_KINDS, type ExtensionKind } from "@velmora/core/extensions/extension-source";
import { flavorOfSep, pathOps } from "@velmora/core/fs/path-ops";

/** What of a home folder a server may see. */
export interface HomeAllowance {
  /** Listed, and read with all that lies below. */
  readonly folders: readonly string[];
  readonly files: readonly string[];
  /** Credentials, histories and keys, wherever they are reached from. */
  readonly never: readonly string[];
}

export function homeAllowance(home: string, sep: string): HomeAllowance {
  const inHome = (...names: string[]) => path[flavorOfSep(sep)].join(home, ...names);
  return {
    folders: [
      ...EXTENSION_KINDS.flatMap((kind) => rootsOf(home, sep, kind)),
      inHome(".claude", "plugins"),
    ],
    files: [inHome(".claude", "CLAUDE.md"), inHome(".velmora", "VELMORA.md")],
    never: [
      inHome(".claude.json"),
      ...[
        ".credentials.json",
        "history.jsonl",
        "projects",
        "todos",
        "shell-snapshots",
        "settings.json",
        "settings.local.json",
      ].map((name) => inHome(".claude", name)),
      ...[".ssh", ".aws", ".gnupg"].map((name) => inHome(name)),
    ],
  };
}

/** The folders in which definitions of one kind are looked for. */
export const rootsOf = (home: string, sep: string, kind: ExtensionKind): string[] =>
  homeRoots({ folder: home, sep, claudeCode: true }, kind, true);

/** Whether a server may list the folder, or read the file. */
export function homeAllows(
  home: string,
  sep: string,
  given: string,
  use: "list" | "read",
): boolean {
  const { isAbsolute, within, key } = pathOps(flavorOfSep(sep));
  if (!isAbsolute(given) || !within(given, home)) return false;
  const { folders, files, never } = homeAllowance(home, sep);
  if (never.some((secret) => within(given, secret))) return false;
  if (folders.some((folder) => within(given, folder))) return true;
  if (use === "list") return false;
  // Instruction files import others, which may lie anywhere.
  return /\.md$/i.test(given) || files.some((file) => key(file) === key(given));
}
