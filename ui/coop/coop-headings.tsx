/*
 * Gives the co-op panels their headings: one for the popover, with an optional note at its right,
 * and one for each section. `CoopSection` uses its label twice, as the visible heading and as the
 * accessible name of the section.
 */
import type { ReactNode } from "react";

/** The popover's own heading. */
export function CoopSectionHeading({ heading, meta }: { heading: string; meta?: string }) {
  return (
    <header className="flex items-baseline gap-3">
      <h2 className="font-semibold text-md">{heading}</h2>
      {meta && (
        <span className="min-w-0 flex-1 truncate text-right text-muted text-sm">{meta}</span>
      )}
    </header>
  );
}

export function CoopSubheading({ children }: { children: ReactNode }) {
  return <h3 className="font-medium text-muted text-sm">{children}</h3>;
}

/** A part of the popover, set off from what is above it. */
export function CoopSection({ label, children }: { label: string; children: ReactNode }) {
  return (
    <section aria-label={label} className="flex flex-col gap-2 border-t border-subtle pt-3">
      <CoopSubheading>{label}</CoopSubheading>
      {children}
    </section>
  );
}
