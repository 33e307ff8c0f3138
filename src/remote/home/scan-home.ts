/*
 * Gathers what a server needs to find the agent definitions of a home folder. All lookups go
 * through one recording file system on top of `homeFs`, so they are limited to what a server may
 * see, and the record they fill becomes the answer. Plugins have to be found before their sources
 * and hooks can be looked up. The Claude settings take a path of their own and are filtered before
 * they join the result.
 */
import { readFile } from "node:fs/promises";
import { join, sep } from "node:path";
import { discoverAgents } from "@velmora/core/extensions/discover-agents";
import { discoverCommands } from "@velmora/core/extensions/discover-commands";
import { discoverSkills } from "@velmora/core/extensions/discover-skills";
import type { ExtensionKind, ExtensionSource } from "@velmora/core/extensions/extension-source";
import { claudeCodePlugins } from "@velmora/core/extensions/plugins/claude-code-plugins";
import { pluginHooks } from "@velmora/core/extensions/plugins/plugin-hooks";
import { pluginSources } from "@velmora/core/extensions/plugins/plugin-sources";
import type { HomeScan } from "@velmora/protocol/device-request";
import { filterClaudeSettings } from "./claude-settings.ts";
import { homeAllowance, rootsOf } from "./home-allowance.ts";
import { homeFs } from "./home-fs.ts";
import { recordingFs } from "./recording-fs.ts";

/**
 * Reads everything in the home folder that makes definitions for agents, by looking for them as the
 * server will: what that reads is the answer, and what it finds is not.
 */
export async function scanHome(home: string): Promise<HomeScan> {
  const { fs, record } = recordingFs(homeFs(home));
  await discover((kind) => [
    { fs, location: "home", scope: "global", roots: rootsOf(home, sep, kind) },
  ]);
  // Reading the plugin list through `fs` records it as well, so the server can find the same
  // plugins from the scan.
  const plugins = await claudeCodePlugins(home, {}, fs, {});
  await discover((kind) => pluginSources(plugins, kind, fs, "home"));
  await pluginHooks(plugins, fs);
  // The texts aren't used here; asking for them is what puts them into the record, with null for a
  // missing file.
  for (const file of homeAllowance(home, sep).files) await fs.read(file);

  // Read directly because `homeFs` refuses this file as secret. Its raw text must therefore not
  // get into the result, only what `filterClaudeSettings` leaves.
  const settings = await readFile(join(home, ".claude", "settings.json"), "utf8").catch(() => null);
  return {
    home,
    sep: sep === "\\" ? "\\" : "/",
    dirs: Object.fromEntries(record.dirs),
    files: Object.fromEntries(record.files),
    real: Object.fromEntries(record.real),
    settings: filterClaudeSettings(settings),
  };
}

async function discover(sources: (kind: ExtensionKind) => ExtensionSource[]): Promise<void> {
  await discoverSkills(sources("skills"));
  await discoverCommands(sources("commands"));
  await discoverAgents(sources("agents"));
}
