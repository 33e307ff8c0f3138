import type { ReactNode } from "react";

/** A button that reads as a link within a sentence. */
export function LinkButton({ onClick, children }: { onClick: () => void; children: ReactNode }) {
  return (
    <button
      type="button"
      onClick={onClick}
      className="cursor-pointer rounded-xs text-interactive-text underline-offset-2 hover:underline"
    >
      {children}
    </button>
  );
}
