/** A setting, or a section, as the search finds it and as its page names it. */
export interface SettingIndexRow {
  /** Mostly the path of the setting; also how a page marks the row, so that a link can lead to it. */
  readonly id: string;
  readonly page: string;
  readonly label: string;
  readonly description?: string;
  /** More words that people may search with, in lower case. */
  readonly keywords?: readonly string[];
  /** Found by admins only, on a page that everybody sees. */
  readonly admin?: boolean;
  /** Asked at each search; without it the row is always found. */
  readonly available?: () => boolean;
}

export const rowsOfPage = (page: string, rows: readonly Omit<SettingIndexRow, "page">[]) =>
  rows.map((row): SettingIndexRow => ({ ...row, page }));
