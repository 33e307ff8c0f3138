/*
 * Draws the line that PathStepHeader, GenericToolStep and MemoryStepsGroup use to open and close
 * their detail. The caller owns the open state and hears of a click through onToggle.
 */
import type { ReactNode } from "react";
import { isSidePanel } from "../../client/platform.ts";
import { classNames } from "../../kit/class-names.ts";
import { DisclosureChevron } from "../../kit/disclosure-chevron.tsx";

interface Props {
  readonly open: boolean;
  readonly onToggle: () => void;
  readonly children: ReactNode;
  readonly className?: string;
}

const lineClass = "inline-flex min-h-6 max-w-full items-center gap-1.5 text-base text-secondary";

/** The line that opens and closes what lies below it. The side panel has no room for that. */
export function DisclosureButton({ open, onToggle, children, className }: Props) {
  // With no button there is nothing to press, so in the side panel open and onToggle go unused.
  if (isSidePanel) return <span className={classNames(lineClass, className)}>{children}</span>;
  return (
    <button
      type="button"
      aria-expanded={open}
      onClick={onToggle}
      className={classNames(lineClass, "rounded-sm text-start hover:text-primary", className)}
    >
      {children}
      <DisclosureChevron open={open} />
    </button>
  );
}
