import type { ReactNode } from "react";

/** What every row of the sidebar begins with: its icon, or how its session stands. */
export function RowLead({ children }: { children?: ReactNode }) {
  return <span className="grid w-7 shrink-0 place-items-center text-muted">{children}</span>;
}
