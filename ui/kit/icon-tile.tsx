import type { ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";

/** The frame of one row in a list of things that are set up: a provider, a folder, a key. */
export const SETTING_LIST_ROW_CLASS = "framed-row flex min-w-0 items-center gap-3 px-3.5 py-2.5";

export interface IconTileProps {
  icon: IconSource;
  className?: string;
  /** Lies over the tile's corner, such as a dot for the state. */
  children?: ReactNode;
}

/** The framed icon at the start of such a row. */
export function IconTile({ icon, className, children }: IconTileProps) {
  return (
    <span
      className={classNames(
        "relative grid size-8 shrink-0 place-items-center rounded-md bg-fill-ghost-hover text-secondary inset-ring inset-ring-(--vm-border-subtle)",
        className,
      )}
    >
      <Icon icon={icon} />
      {children && <span className="absolute -right-0.5 -bottom-0.5">{children}</span>}
    </span>
  );
}
