/*
 * Puts the kit's look on the Base UI checkbox. Other props pass through to its root, whose data
 * attributes switch the colours for the checked, indeterminate and disabled states.
 */
import { Checkbox as Kit } from "@base-ui/react/checkbox";
import { Check, Minus } from "lucide-react";
import type { ComponentProps } from "react";
import { classNames } from "./class-names.ts";

/**
 * Only a string may refine the look here: clsx skips functions, so a className computed from the
 * state would be dropped without a word.
 */
export interface CheckboxProps extends Omit<ComponentProps<typeof Kit.Root>, "className"> {
  className?: string;
}

export function Checkbox({ className, indeterminate = false, ...rest }: CheckboxProps) {
  // The flag is needed twice, for the mark here and for the state of the root below.
  const Mark = indeterminate ? Minus : Check;
  return (
    <Kit.Root
      {...rest}
      indeterminate={indeterminate}
      className={classNames(
        "inline-grid size-4 shrink-0 cursor-default place-items-center rounded-xs bg-fill-field transition-colors",
        "inset-ring inset-ring-(--vm-border-stronger) hover:bg-fill-ghost-hover",
        "data-checked:bg-interactive data-checked:inset-ring-transparent",
        "data-indeterminate:bg-interactive data-indeterminate:inset-ring-transparent",
        "data-disabled:pointer-events-none data-disabled:opacity-40",
        className,
      )}
    >
      <Kit.Indicator className="text-on-interactive">
        <Mark aria-hidden size={12} strokeWidth={3} />
      </Kit.Indicator>
    </Kit.Root>
  );
}
