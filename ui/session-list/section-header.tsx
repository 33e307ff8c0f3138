/*
 * Keeps a section's label and its controls on one line: the label takes the free width and is cut
 * off when too long.
 */
import type { ReactNode } from "react";

export interface SectionHeaderProps {
  label: ReactNode;
  /** Controls at its end. */
  children?: ReactNode;
}

export function SectionHeader({ label, children }: SectionHeaderProps) {
  return (
    <div className="flex h-8 items-end gap-0.5 pr-0.5 pb-0.5 pl-2">
      <h2 className="min-w-0 flex-1 truncate pb-1 text-xs font-medium text-muted">{label}</h2>
      {children}
    </div>
  );
}
