import type { ReactNode } from "react";
import { Button } from "../kit/button.tsx";

export interface FilterChipProps {
  pressed: boolean;
  onClick: () => void;
  children: ReactNode;
}

/** One of several ways to narrow a page. */
export function FilterChip({ pressed, onClick, children }: FilterChipProps) {
  return (
    <Button size="sm" variant="ghost" aria-pressed={pressed} onClick={onClick}>
      {children}
    </Button>
  );
}
