/*
 * Lists plugins with what they bring, switches them on and off, and installs or removes them from
 * marketplace repositories. A list joins the plugins installed here with those in the caller's
 * home, which may be on another computer and is then read through that home's file system.
 * `summaryOf` looks into each plugin for its skills, commands and agents. Installing changes both
 * the plugin store and the global settings.
 */
import type { PluginSummary } from "@velmora/protocol/extensions";
import { discoverAgents } from "../../extensions/discover-agents.ts";
import { discoverCommands } from "../../extensions/discover-commands.ts";
import { discoverSkills } from "../../extensions/discover-skills.ts";
import type { ExtensionFs, ExtensionKind } from "../../extensions/extension-source.ts";
import { hostFs } from "../../extensions/host-fs.ts";
import { marketplaceName } from "../../extensions/installs/repository-source.ts";
import { pluginSources } from "../../extensions/plugins/plugin-sources.ts";
import type { PluginRecord } from "../../extensions/plugins/read-plugin.ts";
import { installedPlugins } from "../chat/person-extensions.ts";
import { callerDevice } from "../clients/caller-device.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";

export const pluginHandlers: HandlerFamily = (services) => {
  const { homes, installs, settings } = services;
  return {
    "plugins.list": async (_input, context) => {
      const { id } = me(context);
      // There may be no home, hence the fallbacks to the host's file system and to no device name
      // below.
      const home = await homes.homeFor(id, null, callerDevice(services, context, "home"));
      const plugins = await installedPlugins(services, id, home);
      return Promise.all([
        ...plugins.own.map((plugin) => summaryOf(plugin, hostFs)),
        ...plugins.home.map((plugin) => summaryOf(plugin, home?.fs ?? hostFs, home?.device?.name)),
      ]);
    },

    "plugins.setEnabled": async ({ id, enabled }) => {
      // The id is one element of the path, so the characters in it don't split it into further
      // keys.
      await settings.set("global", ["enabledPlugins", id], enabled);
      return { ok: true };
    },

    "plugins.browse": ({ repo }) => installs.browse(repo),

    "plugins.install": async ({ repo, plugin }) => {
      // Runs before the settings are written, so a failed install leaves no marketplace behind in
      // them.
      const id = await installs.addPlugin(repo, plugin);
      // The marketplace stays known by its own name.
      const path = ["extraKnownMarketplaces", id.slice(id.indexOf("@") + 1)];
      // An id such as `lint@acme` gives the key `acme`, since the slice starts after the first
      // `@`. An id without one would be used whole, as -1 + 1 is 0.
      const source = { source: "github", repo: marketplaceName(repo) };
      await settings.set("global", path, { source });
      return { id };
    },

    "plugins.uninstall": async ({ id }) => {
      await installs.removePlugin(id);
      return { ok: true };
    },
  };
};

/** With what the plugin brings, whether it is enabled or not. */
async function summaryOf(
  plugin: PluginRecord,
  fs: ExtensionFs,
  device?: string,
): Promise<PluginSummary> {
  // Just this copy is marked as enabled, so that a disabled plugin is searched too; the summary
  // reports the real flag.
  const sources = (kind: ExtensionKind) => pluginSources([{ ...plugin, enabled: true }], kind, fs);
  // The three kinds are read at the same time. If one fails, the summary fails, and with it the
  // whole list.
  const [skills, commands, agents] = await Promise.all([
    discoverSkills(sources("skills")),
    discoverCommands(sources("commands")),
    discoverAgents(sources("agents")),
  ]);
  const namesOf = (found: readonly { readonly name: string }[]) => found.map(({ name }) => name);
  const { id, name, description, version, source, enabled } = plugin;
  // The `device` key is left out entirely for a plugin that has no device name.
  return {
    ...{ id, name, description, version, source, enabled },
    skills: namesOf(skills),
    commands: namesOf(commands),
    agents: namesOf(agents),
    ...(device !== undefined && { device }),
  };
}
