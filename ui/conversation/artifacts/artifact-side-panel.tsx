import type { ReactNode } from "react";
import { classNames } from "../../kit/class-names.ts";

export interface ArtifactSidePanelProps {
  label: string;
  /** Its width, as a class. */
  className: string;
  children: ReactNode;
}

/** Floats beside the conversation, or over all of it where there is no room. */
export function ArtifactSidePanel({ label, className, children }: ArtifactSidePanelProps) {
  return (
    <aside
      aria-label={label}
      className={classNames(
        "absolute top-2 right-2 bottom-2 z-20 flex animate-panel-in flex-col overflow-hidden rounded-lg border bg-surface shadow-popover",
        className,
        "narrow:inset-0 narrow:w-full narrow:rounded-none narrow:border-0",
      )}
    >
      {children}
    </aside>
  );
}
