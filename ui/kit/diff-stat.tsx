/*
 * Shows added and removed line counts as two coloured chips, hidden from screen readers, which get
 * one sentence instead. With 1200 added and 1 removed, the chips read "+1,200" and "−1", and the
 * sentence "1,200 lines added, 1 line removed".
 */
import { classNames } from "./class-names.ts";
import { formatCount, formatLineCount } from "./format-count.ts";

export interface DiffStatProps {
  added: number;
  removed: number;
  className?: string;
}

const chip = "rounded-xs px-1 leading-4.5";

/** How many lines a change adds and removes. */
export function DiffStat({ added, removed, className }: DiffStatProps) {
  return (
    <span
      className={classNames(
        "inline-flex shrink-0 gap-1 font-mono text-xs font-medium tabular-nums",
        className,
      )}
    >
      <span aria-hidden className={classNames(chip, "bg-diff-added-bg text-diff-added-text")}>
        +{formatCount(added)}
      </span>
      <span aria-hidden className={classNames(chip, "bg-diff-removed-bg text-diff-removed-text")}>
        −{formatCount(removed)}
      </span>
      <span className="sr-only">
        {`${formatLineCount(added)} added, ${formatLineCount(removed)} removed`}
      </span>
    </span>
  );
}
