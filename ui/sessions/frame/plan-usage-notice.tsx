/*
 * Warns an admin when a window of the provider's plan is at least 90 percent used. The outer
 * component decides who may see it, and the inner one reads the usage, refreshes it after a reply
 * and picks the fullest window. A dismissal is remembered per window and period, both in state and
 * in stored text.
 */
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { useAccount } from "../../client/account-queries.ts";
import {
  hasPlanUsage,
  type PlanUsageReading,
  type PlanWindow,
  type ProviderType,
  usePlanUsage,
} from "../../client/plan-usage.ts";
import { resetText, useResetsExact } from "../../client/reset-text.ts";
import { readStoredText, storeText } from "../../client/stored-text.ts";
import { DismissibleNotice } from "./dismissible-notice.tsx";

interface Props {
  provider: ProviderType | null;
  providerId: string | null | undefined;
  /** A reply is running. */
  busy: boolean;
}

/** Warns whoever pays for the plan that its allowance is nearly spent. */
export function PlanUsageNotice(props: Props) {
  const { account } = useAccount();
  // An account that is still loading has no role and shows nothing. The banner is a component of
  // its own so that its usage hook runs just for those who pass this check.
  const isShown = hasPlanUsage(props.provider) && account?.role === "admin";
  return isShown && <PlanUsageBanner {...props} />;
}

const dismissedKey = "velmora.planWarningDismissed";

function PlanUsageBanner({ provider, providerId, busy }: Props) {
  const usage = usePlanUsage(provider, providerId);
  const [exact] = useResetsExact();
  // State hides the notice at once; the stored copy is read on mount, so a dismissal outlasts the
  // page.
  const [dismissed, setDismissed] = useState(() => readStoredText(dismissedKey));

  // The plan tells its usage with each reply.
  const wasBusy = useRef(busy);
  // An effect event calls the latest refresh without making it a dependency, so the effect below
  // runs for changes of busy alone.
  const refresh = useEffectEvent(() => usage.refresh());
  useEffect(() => {
    // Refreshes on the step from busy to idle. On mount the ref equals busy, so nothing is
    // refreshed then.
    if (wasBusy.current && !busy) refresh();
    wasBusy.current = busy;
  }, [busy]);

  const window = fullestWindow(usage.windows);
  if (!window) return null;
  // A new period has another end, so its warning shows again.
  const warning = `${window.key}:${window.resetsAt}`;
  // Only the fullest window is compared. Once it is dismissed, a second window above 90 percent
  // stays unmentioned until it becomes the fullest.
  if (warning === dismissed) return null;
  return (
    <DismissibleNotice
      tone={shownPercent(window) === 100 ? "danger" : "warning"}
      onDismiss={() => {
        setDismissed(warning);
        storeText(dismissedKey, warning);
      }}
    >
      {planWarningText(usage, window, exact)}
    </DismissibleNotice>
  );
}

/** The one to warn of: the fullest of those that are nearly spent. */
function fullestWindow(windows: readonly PlanWindow[]): PlanWindow | undefined {
  // The raw figure is compared, so 89.6 gives no warning although it would round to 90. Among 92,
  // 97 and 97 the first 97 wins, since a tie keeps the earlier one.
  return windows
    .filter(({ usedPercent }) => usedPercent >= 90)
    .reduce<PlanWindow | undefined>(
      (fullest, window) =>
        fullest && fullest.usedPercent >= window.usedPercent ? fullest : window,
      undefined,
    );
}

/**
 * Rounds and caps for display: 99.5 and 104 both become 100, which selects the danger tone and the
 * wording for a spent plan.
 */
const shownPercent = ({ usedPercent }: PlanWindow) => Math.min(100, Math.round(usedPercent));

export function planWarningText(
  { service, overage, now }: Pick<PlanUsageReading, "service" | "overage" | "now">,
  window: PlanWindow,
  exact: boolean,
): string {
  const percent = shownPercent(window);
  const limit = `your ${service} ${window.name.toLowerCase()}`;
  const used =
    percent < 100
      ? `You’ve used ${percent}% of ${limit}.`
      : overage
        ? `You’ve used ${limit}: more is charged as pay-as-you-go.`
        : `You’ve reached ${limit}.`;
  // An empty reset text drops the second sentence, so no stray full stop is left.
  const resets = resetText(window.resetsAt, now, exact);
  return resets ? `${used} ${resets}.` : used;
}
