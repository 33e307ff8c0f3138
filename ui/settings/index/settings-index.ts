import { adminRows } from "./admin-rows.ts";
import { computerRows } from "./computer-rows.ts";
import { memoryRows } from "./memory-rows.ts";
import { modelRows } from "./model-rows.ts";
import { personalRows } from "./personal-rows.ts";
import type { SettingIndexRow } from "./setting-index-row.ts";
import { workRows } from "./work-rows.ts";

/** Everything that the search of the settings finds; equally good matches come in this order. */
export const SettingsIndex: readonly SettingIndexRow[] = [
  ...personalRows,
  ...workRows,
  ...computerRows,
  ...modelRows,
  ...adminRows,
  ...memoryRows,
];
