import { SettingsSections, visibleSettingsSections } from "../client/settings-sections.ts";
import type { SettingIndexRow } from "./index/setting-index-row.ts";
import { SettingsIndex } from "./index/settings-index.ts";

const pageLabels = new Map(SettingsSections.map(({ id, label }) => [id, label]));
export const settingsPageLabel = (page: string) => pageLabels.get(page) ?? "";

const searchText = ({ label, description = "", keywords = [], page }: SettingIndexRow) =>
  [label, description, ...keywords, settingsPageLabel(page)].join("\n").toLowerCase();

/** Rows whose name begins with the query come first, then those whose name holds it. */
function rank({ label }: SettingIndexRow, query: string): number {
  const place = label.toLowerCase().indexOf(query);
  return place === 0 ? 0 : place > 0 ? 1 : 2;
}

/** The settings that this person can see and that hold every word of the query, best first. */
export function searchSettings(text: string, isAdmin: boolean): SettingIndexRow[] {
  const query = text.trim().toLowerCase();
  if (!query) return [];
  const terms = query.split(/\s+/);
  const pages = new Set(visibleSettingsSections(isAdmin).map(({ id }) => id));
  return SettingsIndex.filter(
    (row) =>
      pages.has(row.page) &&
      (isAdmin || !row.admin) &&
      (row.available?.() ?? true) &&
      terms.every((term) => searchText(row).includes(term)),
  ).sort((one, other) => rank(one, query) - rank(other, query));
}
