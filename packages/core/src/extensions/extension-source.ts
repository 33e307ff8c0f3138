import { mapAtMost } from "../map-at-most.ts";

/** What people write for agents, in folders of these names. */
export const EXTENSION_KINDS = ["skills", "commands", "agents"] as const;
export type ExtensionKind = (typeof EXTENSION_KINDS)[number];

/** One place in which definitions are looked for. */
export interface ExtensionSource extends FoundIn {
  readonly fs: ExtensionFs;
  /** The folders to look in, in their order, or single files. */
  readonly roots: readonly string[];
  readonly plugin?: { readonly name: string; readonly root: string };
}

/** Where a definition comes from. */
export interface FoundIn {
  /** In the session's folder, on the backend's own machine, or in the home folder of a linked one. */
  readonly location: "workspace" | "host" | "home";
  readonly scope: "project" | "global" | "plugin";
}

/** The files of one machine, as far as extensions are read there. */
export interface ExtensionFs {
  readonly sep: string;
  /** The names in a folder; none when it can't be read. */
  list(folder: string): Promise<readonly string[]>;
  /** The text of a file; null when it can't be read as text. `refused` hears why, if it is there. */
  read(path: string, refused?: (reason: string) => void): Promise<string | null>;
  /** The path without symbolic links. Fails when there is no such path. */
  realpath(path: string): Promise<string>;
}

/** At most so many files of a folder are read at once, on a machine that may be far away. */
const READS_AT_ONCE = 16;

/**
 * What `read` answers for each entry of the sources' folders, in the order in which definitions
 * count: the first one of a name wins.
 */
export async function readEntries<Answer>(
  sources: readonly ExtensionSource[],
  read: (source: ExtensionSource, root: string, entry: string) => Promise<Answer>,
): Promise<Answer[]> {
  const answers: Answer[] = [];
  for (const source of sources) {
    for (const root of source.roots) {
      const { folder, entries } = await entriesAt(source.fs, root);
      const task = (entry: string) => read(source, folder, entry);
      answers.push(...(await mapAtMost(READS_AT_ONCE, entries, task)));
    }
  }
  return answers;
}

/** A plugin may also name a single file in place of a folder. */
async function entriesAt(fs: ExtensionFs, root: string) {
  if (!root.endsWith(".md")) return { folder: root, entries: await visibleNames(fs, root) };
  const end = root.lastIndexOf(fs.sep);
  return { folder: root.slice(0, end), entries: [root.slice(end + fs.sep.length)] };
}

export async function visibleNames(fs: ExtensionFs, folder: string): Promise<string[]> {
  const names = await fs.list(folder);
  return names.filter((name) => !name.startsWith(".")).toSorted();
}

/** What a plugin brings is known by the plugin's name too. */
export function fullName({ plugin }: ExtensionSource, name: string): string {
  return plugin ? `${plugin.name}:${name}` : name;
}
