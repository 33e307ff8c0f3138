/*
 * Renders one settings section with a table of models, whatever kind of usage they hold. The
 * caller supplies the entries and a description of each column, and the table itself adds the
 * first column with the model's name. Entries need only the fields of ModelKey; the rest is read
 * by the columns' own functions.
 */
import type { ReactNode } from "react";
import { formatUsd } from "../../client/format-usd.ts";
import { settingMeta } from "../setting-meta.ts";
import { SettingsSection } from "../settings-section.tsx";
import { SettingsTable, SettingsTableCell, SettingsTableRow } from "../settings-table.tsx";
import { ModelName } from "./model-name.tsx";
import type { ModelKey } from "./usage-by-model.ts";
import { useModelNames } from "./use-model-names.ts";

export interface UsageColumn<Usage> {
  /**
   * Also the React key of the column's cells, so no two columns of a table may share one.
   */
  readonly label: string;
  readonly cell: (usage: Usage) => ReactNode;
  readonly title?: (usage: Usage) => string | undefined;
  /**
   * Goes to the heading and the cells alike, so a class that hides a column hides all of it.
   */
  readonly className?: string;
}

interface UsageTableProps<Usage> {
  /** Of the section in the settings index. */
  id: string;
  /**
   * Shown in the order given; sorting is up to the caller.
   */
  models: readonly Usage[];
  columns: readonly UsageColumn<Usage>[];
}

/** A section with what was used of each model; its place is empty when there is nothing to tell. */
export function UsageTable<Usage extends ModelKey>({
  id,
  models,
  columns,
}: UsageTableProps<Usage>) {
  const { label, description } = settingMeta(id);
  // Has to stay above the early return, since hooks must run on each render in the same order.
  const namesOf = useModelNames();
  if (models.length === 0) return null;
  return (
    <SettingsSection id={id} title={label} description={description}>
      <SettingsTable
        label={label}
        fits={columns.length < 3}
        columns={[
          { label: "Model" },
          ...columns.map((column) => ({
            label: column.label,
            className: `text-right ${column.className ?? ""}`,
          })),
        ]}
      >
        {models.map((usage) => (
          <SettingsTableRow key={usage.ref}>
            <SettingsTableCell title={usage.ref} className="wrap-anywhere">
              <ModelName {...namesOf(usage.providerId, usage.modelId)} />
            </SettingsTableCell>
            {columns.map((column) => (
              <SettingsTableCell
                key={column.label}
                title={column.title?.(usage)}
                className={`text-right whitespace-nowrap tabular-nums ${column.className ?? ""}`}
              >
                {column.cell(usage)}
              </SettingsTableCell>
            ))}
          </SettingsTableRow>
        ))}
      </SettingsTable>
    </SettingsSection>
  );
}

/**
 * A dash means that no price was known, which is different from a cost of 0.
 */
export const costText = (cost: number | null) => (cost === null ? "—" : formatUsd(cost));
