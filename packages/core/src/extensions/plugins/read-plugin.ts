import path from "node:path";
import { HooksConfig } from "@velmora/protocol/settings";
import { z } from "zod";
import { flavorOfSep } from "../../fs/path-ops.ts";
import { parseJson } from "../../loose-values.ts";
import type { ExtensionFs, ExtensionKind } from "../extension-source.ts";

/** A folder of skills, commands, agents and hooks that belong together. */
export interface PluginRecord extends InstalledPlugin {
  readonly name: string;
  readonly description: string;
  /** Where each kind of definition is looked for. */
  readonly dirs: Readonly<Record<ExtensionKind, readonly string[]>>;
  /** The paths of their files, or the hooks themselves. */
  readonly hooks: readonly (string | HooksConfig)[];
}

export interface InstalledPlugin {
  /** The plugin's name, an at sign and its marketplace's name. */
  readonly id: string;
  readonly root: string;
  readonly version: string;
  /** The program that installed it. */
  readonly source: "claude-code" | "velmora";
  readonly enabled: boolean;
}

const Folders = z.union([z.string().transform((folder) => [folder]), z.array(z.string())]);

const Hooks = z.union([z.string(), z.record(z.string(), z.unknown())]);

const Manifest = z.object({
  name: z.string().optional(),
  description: z.string().optional(),
  version: z.string().optional(),
  skills: Folders.optional(),
  commands: Folders.optional(),
  agents: Folders.optional(),
  hooks: z.union([Hooks.transform((hooks) => [hooks]), z.array(Hooks)]).optional(),
});
type Manifest = z.infer<typeof Manifest>;

/** A manifest that can't be used counts as an empty one. */
export async function readPlugin(
  installed: InstalledPlugin,
  fs: ExtensionFs,
): Promise<PluginRecord> {
  const { id, root, version } = installed;
  const { join } = path[flavorOfSep(fs.sep)];
  const text = await fs.read(join(root, ".claude-plugin", "plugin.json"));
  const manifest: Manifest = Manifest.safeParse(parseJson(text ?? "")).data ?? {};
  const foldersOf = (kind: ExtensionKind) =>
    (manifest[kind] ?? [kind]).map((folder) => join(root, folder));
  return {
    ...installed,
    name: manifest.name ?? id.replace(/@.*$/s, ""),
    description: manifest.description ?? "",
    version: manifest.version ?? version,
    dirs: {
      skills: foldersOf("skills"),
      commands: foldersOf("commands"),
      agents: foldersOf("agents"),
    },
    hooks: hooksOf(manifest, (file) => join(root, file)),
  };
}

function hooksOf(
  { hooks = [] }: Manifest,
  inFolder: (path: string) => string,
): (string | HooksConfig)[] {
  const usable = hooks.flatMap((given): (string | HooksConfig)[] => {
    if (typeof given === "string") return [inFolder(given)];
    const { data } = HooksConfig.safeParse("hooks" in given ? given.hooks : given);
    return data ? [data] : [];
  });
  return usable.length > 0 ? usable : [inFolder("hooks/hooks.json")];
}
