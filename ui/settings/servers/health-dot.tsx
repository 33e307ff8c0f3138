/*
 * Marks a server's state with a small coloured dot, or a spinner while a check runs.
 */
import { classNames } from "../../kit/class-names.ts";
import { Spinner } from "../../kit/spinner.tsx";

/**
 * These keys are also the tones that ServerHealth allows, so a new tone starts here.
 */
const colors = {
  muted: "bg-(--vm-border-stronger)",
  success: "bg-success",
  warning: "bg-warning",
  danger: "bg-danger",
};

/** How a server does, in a word. */
export interface ServerHealth {
  tone: keyof typeof colors;
  label: string;
}

/** Lies over the corner of a server's icon. */
export function HealthDot({ health, checking }: { health: ServerHealth; checking: boolean }) {
  // A running check hides the last known health, whatever it was.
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
