/*
 * Draws one limit as its label, the amount used, a bar and a note below. The wording, tone and
 * percentage come from limit-texts, so the component itself decides only the layout.
 */
import { LIMIT_INFO, type LimitStatusRow } from "@velmora/protocol/limits";
import { ProgressBar } from "../../kit/progress-bar.tsx";
import { formatLimitUsage, limitNote, limitTone, usedPercent } from "./limit-texts.ts";

/** How much of one limit is used, and what comes next. */
export function LimitMeter({ row }: { row: LimitStatusRow }) {
  const { label } = LIMIT_INFO[row.key];
  // The bar gets the plain fraction, which passes 1 when more was used than allowed (120 of 100
  // gives 1.2), while its spoken label stops at 100%. The note measures time from the moment of
  // rendering, so it stays as it is until the next render.
  return (
    <div>
      <p className="flex flex-wrap justify-between gap-x-4">
        <span className="font-name">{label}</span>
        <span className="text-secondary tabular-nums">{formatLimitUsage(row)}</span>
      </p>
      <ProgressBar
        value={row.used / row.max}
        tone={limitTone(row)}
        aria-label={`${label}: ${usedPercent(row)}% used`}
        className="my-1.5"
      />
      <p className="text-sm text-muted">{limitNote(row)}</p>
    </div>
  );
}
