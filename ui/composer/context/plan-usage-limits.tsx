/*
 * Turns one reading of a plan's usage into rows, each with a reset text, a percentage and a bar.
 * The reading brings its own clock, `now`, against which the rows word their reset times. Whether
 * they show the time left or the time itself is held once above the rows and passed down, so a
 * click in one row switches them together. Without windows, a single line of text takes the place
 * of the rows.
 */
import {
  type PlanUsageReading,
  type PlanWindow,
  type ProviderType,
  usePlanUsage,
} from "../../client/plan-usage.ts";
import { resetText, useResetsExact } from "../../client/reset-text.ts";
import { ProgressBar } from "../../kit/progress-bar.tsx";
import { TextButton } from "../../kit/text-button.tsx";
import { Tooltip } from "../../kit/tooltip.tsx";
import { UsageSection } from "./usage-section.tsx";

export interface PlanUsageLimitsProps {
  provider: ProviderType;
  providerId: string | null | undefined;
  onOpenUsage: () => void;
}

/** How much of a subscription's allowances is spent. */
export function PlanUsageLimits({ provider, providerId, onOpenUsage }: PlanUsageLimitsProps) {
  const usage = usePlanUsage(provider, providerId);
  const [exact, flip] = useResetsExact();
  const { windows, plan, overage } = usage;
  return (
    <UsageSection
      title={plan ? `Plan usage limits · ${plan}` : "Plan usage limits"}
      onOpenUsage={onOpenUsage}
    >
      {windows.length === 0 && (
        <p className="text-muted text-sm">{usage.isLoading ? "Loading…" : usage.empty}</p>
      )}
      {windows.map((window) => (
        <WindowRow key={window.key} window={window} now={usage.now} exact={exact} onFlip={flip} />
      ))}
      {overage && windows.length > 0 && (
        <p className="mt-2 text-muted text-sm">
          Pay-as-you-go is on: use past the allowance is charged.
        </p>
      )}
    </UsageSection>
  );
}

interface WindowRowProps extends Pick<PlanUsageReading, "now"> {
  window: PlanWindow;
  exact: boolean;
  onFlip: () => void;
}

function WindowRow({ window, now, exact, onFlip }: WindowRowProps) {
  const { name, resetsAt } = window;
  // Rounded first, then held between 0 and 100, so that the number, the bar and its tone agree:
  // 89.5 becomes 90, reads 90% and gets the danger tone, while 104 shows as 100%.
  const percent = Math.min(100, Math.max(0, Math.round(window.usedPercent)));
  // Both wordings are made up front to compare them. When they are equal a switch would change
  // nothing, so the text is drawn plain instead of as a button.
  const [left, time] = [resetText(resetsAt, now), resetText(resetsAt, now, true)];
  return (
    <div className="mt-2">
      <div className="flex items-baseline gap-2 text-sm">
        <span className="text-base">{name}</span>
        <span className="min-w-0 flex-1 truncate text-muted">
          {left === time ? (
            left
          ) : (
            <Tooltip content={exact ? "Show the time left" : "Show the time"}>
              <TextButton className="text-muted" onClick={onFlip}>
                {exact ? time : left}
              </TextButton>
            </Tooltip>
          )}
        </span>
        <span className="text-secondary tabular-nums">{percent}%</span>
      </div>
      <ProgressBar
        aria-label={name}
        value={percent / 100}
        tone={percent >= 90 ? "danger" : percent >= 75 ? "warning" : "default"}
        className="mt-1.5"
      />
    </div>
  );
}
