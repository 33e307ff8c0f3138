/*
 * Lays out one found server as a tile, its name over a line of detail, and the caller's button at
 * the end.
 */
import type { ReactNode } from "react";
import { SETTING_LIST_ROW_CLASS } from "../../kit/icon-tile.tsx";

interface FoundServerRowProps {
  tile: ReactNode;
  name: string;
  /**
   * Cut off with an ellipsis when too long, whereas the name may wrap.
   */
  detail: string;
  /** The button that takes it up. */
  children: ReactNode;
}

export function FoundServerRow({ tile, name, detail, children }: FoundServerRowProps) {
  return (
    <div className={SETTING_LIST_ROW_CLASS}>
      {tile}
      <div className="min-w-0 flex-1">
        <p className="font-name">{name}</p>
        <p className="truncate text-sm text-muted">{detail}</p>
      </div>
      {children}
    </div>
  );
}
