/*
 * Draws a probability as a bar and gives it the same text that is written elsewhere, so 0.004 is
 * announced as "<1%" although the bar itself stands at 0.
 */
import { Meter } from "@base-ui/react/meter";
import { classNames } from "../../kit/class-names.ts";
import { clampFraction } from "../../kit/fraction.ts";
import { probabilityText } from "./probability-text.ts";

export interface ProbabilityMeterProps {
  label: string;
  /**
   * A fraction and not a percentage: 0.42 becomes 42 on the meter's default scale of 0 to 100.
   */
  value: number;
  /** What the model decided for. */
  strong: boolean;
}

export function ProbabilityMeter({ label, value, strong }: ProbabilityMeterProps) {
  return (
    <Meter.Root
      aria-label={label}
      aria-valuetext={probabilityText(value)}
      value={Math.round(clampFraction(value) * 100)}
    >
      <Meter.Track className="h-1.5 overflow-hidden rounded-full bg-progress-track">
        <Meter.Indicator
          className={classNames(
            "h-full rounded-full",
            strong ? "bg-interactive" : "bg-(--vm-border-stronger)",
          )}
        />
      </Meter.Track>
    </Meter.Root>
  );
}
