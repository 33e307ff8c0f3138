import type { ReactNode } from "react";
import { Icon, type IconSource } from "./icon.tsx";

export interface MenuItemBodyProps {
  icon?: IconSource;
  /** A line of help below the label. */
  description?: ReactNode;
  children: ReactNode;
}

/** What every row of a menu begins with: its icon, its label and a line of help. */
export function MenuItemBody({ icon, description, children }: MenuItemBodyProps) {
  return (
    <>
      {icon && (
        <span className="grid size-5 shrink-0 place-items-center">
          <Icon icon={icon} />
        </span>
      )}
      <span className="min-w-0 flex-1">
        <span className="block truncate">{children}</span>
        {description && (
          <span className="line-clamp-3 wrap-anywhere text-sm text-muted">{description}</span>
        )}
      </span>
    </>
  );
}
