/*
 * Turns each enabled plugin into a source for one kind of definition, with the plugin's folders
 * for that kind as its roots. Disabled plugins are left out.
 */
import type { ExtensionFs, ExtensionKind, ExtensionSource } from "../extension-source.ts";
import type { PluginRecord } from "./read-plugin.ts";

/** Where the enabled plugins have their definitions of one kind. */
export function pluginSources(
  plugins: readonly PluginRecord[],
  kind: ExtensionKind,
  fs: ExtensionFs,
  location: ExtensionSource["location"] = "host",
): ExtensionSource[] {
  return plugins
    .filter(({ enabled }) => enabled)
    .map(({ name, root, dirs }) => ({
      fs,
      location,
      scope: "plugin",
      roots: dirs[kind],
      plugin: { name, root },
    }));
}
