import type { SettingIndexRow } from "./index/setting-index-row.ts";
import { SettingsIndex } from "./index/settings-index.ts";

const rows = new Map(SettingsIndex.map((row) => [row.id, row]));

/** How a setting is called and what it does, in the words that the search finds. */
export function settingMeta(id: string): SettingIndexRow {
  const row = rows.get(id);
  if (!row) throw new Error(`The settings index has no row ${id}`);
  return row;
}
