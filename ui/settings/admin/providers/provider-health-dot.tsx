/*
 * Draws a provider's state as a small colored dot, or as a spinner while a check runs. The label
 * is given to screen readers and as a tooltip, so the meaning doesn't rest on color alone.
 */
import { classNames } from "../../../kit/class-names.ts";
import { Spinner } from "../../../kit/spinner.tsx";
import type { ProviderHealth } from "./provider-health.ts";

const colors = {
  muted: "bg-(--vm-border-stronger)",
  success: "bg-success",
  warning: "bg-warning",
  danger: "bg-danger",
};

/** Lies over the corner of a server's icon. */
export function ProviderHealthDot({
  health,
  checking,
}: {
  health: ProviderHealth;
  checking: boolean;
}) {
  // Replaces the dot, so an earlier result isn't shown as current.
  if (checking)
    return <Spinner label="Checking" className="rounded-full bg-surface [&_svg]:size-3" />;
  return (
    <span
      role="img"
      aria-label={health.label}
      title={health.label}
      className={classNames(
        "block size-2.5 rounded-full border-2 border-surface",
        colors[health.tone],
      )}
    />
  );
}
