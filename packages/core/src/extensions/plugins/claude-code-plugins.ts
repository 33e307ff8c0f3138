import path from "node:path";
import { z } from "zod";
import { flavorOfSep } from "../../fs/path-ops.ts";
import { parseJson, rec } from "../../loose-values.ts";
import type { ExtensionFs } from "../extension-source.ts";
import { type PluginRecord, readPlugin } from "./read-plugin.ts";

/** By plugin id. A plugin that isn't named follows its default. */
export type PluginSwitches = Readonly<Record<string, unknown>>;

const Installations = z.object({
  version: z.literal(2),
  plugins: z.record(
    z.string(),
    z.array(
      z.object({
        scope: z.string().optional(),
        installPath: z.string(),
        version: z.string().optional(),
      }),
    ),
  ),
});

/** The plugins that Claude Code installed in a home folder. Its files are only read. */
export async function claudeCodePlugins(
  home: string,
  switches: PluginSwitches,
  fs: ExtensionFs,
  /** Claude Code's own switches, where its settings can't be read here. */
  claudeSwitches?: PluginSwitches,
): Promise<PluginRecord[]> {
  const folder = path[flavorOfSep(fs.sep)].join(home, ".claude");
  const text = await fs.read([folder, "plugins", "installed_plugins.json"].join(fs.sep));
  const installations = Installations.safeParse(parseJson(text ?? "")).data;
  if (!installations) return [];
  const theirs = claudeSwitches ?? (await switchesIn(`${folder}${fs.sep}settings.json`, fs));
  const plugins = Object.entries(installations.plugins).flatMap(([id, places]) => {
    const place = places.find(({ scope }) => scope === "user") ?? places[0];
    if (!place) return [];
    const { installPath: root, version = "" } = place;
    const enabled = switchOf(switches, id) ?? switchOf(theirs, id) ?? true;
    return readPlugin({ id, root, version, source: "claude-code", enabled }, fs);
  });
  return (await Promise.all(plugins)).toSorted((a, b) => a.name.localeCompare(b.name));
}

/** Undefined for a plugin that nobody switched. */
export function switchOf(switches: PluginSwitches, id: string): boolean | undefined {
  const value = Object.hasOwn(switches, id) ? switches[id] : undefined;
  return typeof value === "boolean" ? value : undefined;
}

async function switchesIn(settingsFile: string, fs: ExtensionFs): Promise<PluginSwitches> {
  return rec(rec(parseJson((await fs.read(settingsFile)) ?? "")).enabledPlugins);
}
