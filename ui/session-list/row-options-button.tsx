import { Ellipsis } from "lucide-react";
import type { ComponentProps } from "react";
import { classNames } from "../kit/class-names.ts";
import { Icon } from "../kit/icon.tsx";

export interface RowOptionsButtonProps extends ComponentProps<"button"> {
  label: string;
  /** Whether its menu is open. */
  open?: boolean;
}

/** Stands at the end of a row: for a pointer only while it is over the row, for a thumb always. */
export function RowOptionsButton({ label, open, className, ...rest }: RowOptionsButtonProps) {
  return (
    <button
      type="button"
      aria-label={label}
      aria-haspopup="menu"
      aria-expanded={open}
      {...rest}
      className={classNames(
        "absolute inset-y-0.5 right-0.5 grid w-7 place-items-center rounded-sm text-muted hover:bg-fill-ghost-hover hover:text-primary",
        "opacity-0 group-has-focus-visible/row:opacity-100 group-hover/row:opacity-100 group-data-menu/row:opacity-100 narrow:opacity-100",
        className,
      )}
    >
      <Icon icon={Ellipsis} />
    </button>
  );
}
