import { join } from "node:path";
import { type RulesAndHooks, settingsFrom } from "./settings-text.ts";

/** The person's own Claude Code settings, in their home folder on the backend's machine. */
export async function claudeUserSettings(
  files: { read(path: string): Promise<string | null> },
  home: string,
): Promise<RulesAndHooks> {
  return settingsFrom(await files.read(join(home, ".claude", "settings.json")).catch(() => null));
}
