import { isRecord, parseJson, rec, strings } from "@velmora/core/loose-values";
import type { HomeScan } from "@velmora/protocol/device-request";
import { HooksConfig } from "@velmora/protocol/settings";

/** What a server uses of a Claude Code settings file. The rest may hold keys, and stays here. */
export function filterClaudeSettings(text: string | null): HomeScan["settings"] {
  const settings = parseJson(text ?? "");
  if (!isRecord(settings)) return null;
  const { allow, ask, deny } = rec(settings.permissions);
  const hooks = HooksConfig.safeParse(settings.hooks).data;
  const switches = Object.entries(rec(settings.enabledPlugins));
  return {
    permissions: { allow: strings(allow), ask: strings(ask), deny: strings(deny) },
    ...(hooks && { hooks }),
    enabledPlugins: Object.fromEntries(switches.filter(([, on]) => typeof on === "boolean")),
  };
}
