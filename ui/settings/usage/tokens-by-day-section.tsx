/*
 * Shows the tokens of the last so many days as a stacked chart, with each mode's share of them as
 * a legend in the section's header. The same rows are summed twice: by day and mode for the bars,
 * and by mode alone for the percentages. Modes without tokens appear in neither.
 */
import type { UsageRow } from "@velmora/protocol/usage";
import { lazy, Suspense, useMemo } from "react";
import { classNames } from "../../kit/class-names.ts";
import { settingMeta } from "../setting-meta.ts";
import { SettingsSection } from "../settings-section.tsx";
import {
  usageByDay,
  usageModeColors,
  usageModeLabels,
  usageModes,
  usageShareByMode,
} from "./usage-modes.ts";

/**
 * Chart and chart library load when this first renders. lazy needs the module's default export.
 */
const UsageChart = lazy(() => import("./usage-chart.tsx"));

interface TokensByDaySectionProps {
  rows: readonly UsageRow[];
  days: number;
}

export function TokensByDaySection({ rows, days }: TokensByDaySectionProps) {
  const byDay = useMemo(() => usageByDay(rows, days), [rows, days]);
  // Largest first, which suits the legend. The chart filters usageModes instead, so its stacking
  // order doesn't change with the numbers.
  const shares = usageShareByMode(rows);
  return (
    <SettingsSection
      id="usage.byDay"
      title={settingMeta("usage.byDay").label}
      action={
        <ul aria-label="Share of tokens by mode" className="flex flex-wrap gap-x-3 text-sm">
          {shares.map(({ mode, share }) => (
            <li key={mode} className="flex items-center gap-1.5 text-secondary">
              <span
                aria-hidden
                className={classNames("size-2 rounded-full bg-current", usageModeColors[mode])}
              />
              {usageModeLabels[mode]} {Math.round(share * 100)}%
            </li>
          ))}
        </ul>
      }
    >
      <Suspense fallback={<div className="h-50" />}>
        <UsageChart
          days={byDay}
          modes={usageModes.filter((mode) => shares.some((share) => share.mode === mode))}
        />
      </Suspense>
    </SettingsSection>
  );
}
