/*
 * Centres its children in a raised card of limited width, inside a column that scrolls when they
 * are too tall.
 */
import type { ReactNode } from "react";

export function JoinCard({ children }: { children: ReactNode }) {
  return (
    <div className="flex flex-1 flex-col items-center overflow-y-auto px-4 pt-14 pb-6">
      <div className="my-auto flex w-full max-w-112 flex-col gap-5 rounded-xl border border-border bg-surface-raised p-6 shadow-composer narrow:p-5">
        {children}
      </div>
    </div>
  );
}
