/*
 * Draws one row of the palette: icon, text cut to one line, and an optional hint that keeps its
 * full width.
 */
import { Command } from "cmdk";
import type { ReactNode } from "react";
import { Icon, type IconSource } from "../../kit/icon.tsx";

export interface PaletteItemProps {
  /**
   * Tells rows apart for cmdk's selection, so it must be unique in the list. An id fits; a title
   * doesn't, as two chats can share one.
   */
  value: string;
  icon: IconSource;
  /** At the row's end. */
  hint?: string;
  onSelect: () => void;
  children: ReactNode;
}

export function PaletteItem({ value, icon, hint, onSelect, children }: PaletteItemProps) {
  return (
    <Command.Item
      value={value}
      onSelect={onSelect}
      className="flex h-9 cursor-default items-center gap-2.5 rounded-md px-2.5 data-[selected=true]:bg-fill-ghost-hover"
    >
      <Icon icon={icon} className="text-muted" />
      <span className="min-w-0 flex-1 truncate">{children}</span>
      {hint && <span className="shrink-0 text-sm text-muted">{hint}</span>}
    </Command.Item>
  );
}
