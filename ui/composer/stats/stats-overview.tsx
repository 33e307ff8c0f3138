/*
 * Lays out a stats summary as tiles of single figures, with the activity grid beneath them and a
 * comparison with books at the end. Numbers and hours are formatted for the person's language.
 */
import type { StatsSummary } from "@velmora/protocol/usage";
import { ActivityGrid } from "./activity-grid.tsx";
import { compactNumberFormat } from "./compact-number-format.ts";
import { tokenComparisonText } from "./token-comparison.ts";
import { useModelDisplayName } from "./use-model-display-name.ts";

const hourFormat = new Intl.DateTimeFormat(undefined, { hour: "numeric" });
/**
 * Only the hour of this date is shown, so the day is arbitrary. In US English, 15 becomes "3 PM".
 */
const hourText = (hour: number) => hourFormat.format(new Date(2024, 0, 1, hour));

export function StatsOverview({ stats }: { stats: StatsSummary }) {
  const nameOf = useModelDisplayName();
  const { tokens, peakHour, favoriteModel } = stats;
  // Null when no tokens were used; the paragraph at the end is then left out.
  const comparison = tokenComparisonText(tokens);
  // The keys are the visible terms, and they appear in the order written here. Peak hour is
  // compared with null because 0 is a real hour, midnight.
  const tiles = {
    Sessions: stats.sessions.toLocaleString(),
    Messages: stats.messages.toLocaleString(),
    "Total tokens": compactNumberFormat.format(tokens),
    "Active days": stats.activeDays.toLocaleString(),
    "Peak hour": peakHour === null ? "—" : hourText(peakHour),
    "Favorite model": favoriteModel === null ? "—" : nameOf(favoriteModel),
  };
  return (
    <>
      <dl className="grid grid-cols-3 gap-x-3 gap-y-2.5">
        {Object.entries(tiles).map(([term, value]) => (
          <div key={term} className="min-w-0">
            <dt className="truncate text-muted text-sm">{term}</dt>
            <dd title={value} className="truncate font-semibold">
              {value}
            </dd>
          </div>
        ))}
      </dl>
      <ActivityGrid days={stats.days} />
      {comparison && <p className="mt-2.5 text-muted text-sm">{comparison}</p>}
    </>
  );
}
