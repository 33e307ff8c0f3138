/*
 * Gathers the hooks that enabled plugins bring along, from files or given inline. Each set is
 * checked against the settings schema, gets its plugin's folder filled in and joins one flat list
 * in the order of the plugins.
 */
import { HooksConfig } from "@velmora/protocol/settings";
import { parseJson, rec } from "../../loose-values.ts";
import type { ExtensionFs } from "../extension-source.ts";
import type { PluginRecord } from "./read-plugin.ts";

/** The hooks of the enabled plugins, one configuration for each place that has any. */
export async function pluginHooks(
  plugins: readonly PluginRecord[],
  fs: ExtensionFs,
): Promise<HooksConfig[]> {
  const enabled = plugins.filter((plugin) => plugin.enabled);
  const configs = await Promise.all(
    enabled
      .flatMap(({ root, hooks }) => hooks.map((each) => ({ root, hooks: each })))
      .map(async ({ root, hooks }) => {
        // A file must hold its hooks under a `hooks` key; without that wrapper it adds nothing.
        const given =
          typeof hooks === "string" ? rec(parseJson((await fs.read(hooks)) ?? "")).hooks : hooks;
        const config = HooksConfig.safeParse(given).data;
        return config && Object.keys(config).length > 0 ? withRoot(config, root) : [];
      }),
  );
  return configs.flat();
}

/** The plugin's folder may hold characters that JSON escapes. */
function withRoot(config: HooksConfig, root: string): HooksConfig {
  // The root goes into JSON text, so `C:\p` has to become `C:\\p` there; the slice drops the outer
  // quotes.
  const escaped = JSON.stringify(root).slice(1, -1);
  // A function as the replacement keeps `$&` in a folder's name from being taken for a pattern.
  const text = JSON.stringify(config).replace(/\$\{CLAUDE_PLUGIN_ROOT\}/g, () => escaped);
  return HooksConfig.parse(JSON.parse(text));
}
