/*
 * A text field that filters a list of options and lets one be chosen, built on the Base UI
 * combobox. The chosen value belongs to the caller: it comes in as a prop, and a pick is only
 * reported. The component itself keeps nothing but the text being typed, which covers the label of
 * the chosen option until typing ends.
 */
import { Combobox as Kit } from "@base-ui/react/combobox";
import { Check, ChevronDown } from "lucide-react";
import { type ReactNode, useState } from "react";
import { classNames } from "./class-names.ts";
import { fieldClass } from "./field-class.ts";
import { Icon } from "./icon.tsx";
import {
  menuRowClass,
  popoverPositionerClass,
  popupCollisionPadding,
  popupSurfaceClass,
  popupTransitionClasses,
} from "./popup-rules.ts";

/**
 * Values must be unique within the list: they serve as React keys, and the first option with the
 * current value is taken as the chosen one.
 */
export interface ComboboxOption<Value extends string = string> {
  value: Value;
  /** What is shown, and what typing is compared with. */
  label: string;
  disabled?: boolean;
}

export interface ComboboxProps<Value extends string> {
  options: readonly ComboboxOption<Value>[];
  /**
   * Null, undefined and a value that no option has all leave the field empty, so that the
   * placeholder shows.
   */
  value?: Value | null;
  /**
   * Called with a picked value only. When the choice is cleared, the null that arrives isn't
   * passed on, and the old value stays.
   */
  onValueChange?: (value: Value) => void;
  placeholder?: string;
  /** Stands in the list when nothing matches. */
  empty?: ReactNode;
  disabled?: boolean;
  id?: string;
  className?: string;
  "aria-label"?: string;
  "aria-labelledby"?: string;
}

export function Combobox<Value extends string>({
  options,
  value,
  onValueChange,
  placeholder,
  empty = "Nothing matches.",
  disabled,
  id,
  className,
  "aria-label": ariaLabel,
  "aria-labelledby": ariaLabelledBy,
}: ComboboxProps<Value>) {
  // Falls back to null, not undefined, because React components take an undefined value to mean
  // that they keep their own.
  const chosen = options.find((option) => option.value === value) ?? null;
  // What is being typed; afterwards the field names the chosen option again, even if it was cleared.
  const [typed, setTyped] = useState<string | null>(null);
  // An empty string is typed text too, and only null lets the label through. With "Main" chosen,
  // emptying the field leaves it empty while it has the focus; leaving it sets the text to null
  // and "Main" is back. Changes for any reason other than typing, such as a pick, end the typing
  // as well. Options are compared by value, so a caller may build new option objects for each
  // render without losing the choice. After a pick, the new label appears only once the caller
  // passes the new value in.
  return (
    <Kit.Root<ComboboxOption<Value>>
      items={options}
      value={chosen}
      inputValue={typed ?? chosen?.label ?? ""}
      onInputValueChange={(text, { reason }) => setTyped(reason === "input-change" ? text : null)}
      isItemEqualToValue={(one, other) => one.value === other.value}
      onValueChange={(option) => option && onValueChange?.(option.value)}
      disabled={disabled}
      autoHighlight
    >
      <Kit.InputGroup className={classNames("relative flex min-w-0", className)}>
        <Kit.Input
          id={id}
          placeholder={placeholder}
          onBlur={() => setTyped(null)}
          aria-label={ariaLabel}
          {...(ariaLabelledBy && { "aria-labelledby": ariaLabelledBy })}
          className={classNames("h-8 w-full min-w-0 pr-8", fieldClass)}
        />
        <Kit.Trigger
          aria-label="Show all"
          aria-labelledby={undefined}
          className="absolute inset-y-0 right-0 grid w-8 cursor-default place-items-center rounded-md text-muted hover:text-primary data-disabled:opacity-40"
        >
          <Icon icon={ChevronDown} className="size-3.5" />
        </Kit.Trigger>
      </Kit.InputGroup>
      <Kit.Portal>
        <Kit.Positioner
          align="start"
          sideOffset={4}
          collisionPadding={popupCollisionPadding}
          className={popoverPositionerClass}
        >
          <Kit.Popup
            className={classNames(
              popupSurfaceClass,
              popupTransitionClasses,
              "w-(--anchor-width) max-w-(--available-width)",
            )}
          >
            <Kit.Empty className="px-2.5 py-1.5 text-muted empty:hidden">{empty}</Kit.Empty>
            <Kit.List className="max-h-[min(calc(var(--available-height)-10px),320px)] overflow-y-auto overscroll-contain outline-none">
              {(option: ComboboxOption<Value>) => (
                <Kit.Item
                  key={option.value}
                  value={option}
                  disabled={option.disabled}
                  className={classNames(menuRowClass)}
                >
                  <span className="min-w-0 flex-1 truncate">{option.label}</span>
                  <Kit.ItemIndicator>
                    <Icon icon={Check} className="text-interactive-text" />
                  </Kit.ItemIndicator>
                </Kit.Item>
              )}
            </Kit.List>
          </Kit.Popup>
        </Kit.Positioner>
      </Kit.Portal>
    </Kit.Root>
  );
}
