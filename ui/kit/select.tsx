/*
 * Builds a select from a plain list of options, on Base UI's select and with the popup and row
 * look of the menus. `renderOption` draws an option both in the list and, through `showChosen`, in
 * the trigger, so the two match. The chosen value is held by the caller through `value` or by Base
 * UI from `defaultValue`.
 */
import { Select as Kit } from "@base-ui/react/select";
import { Check, ChevronDown } from "lucide-react";
import type { ReactNode } from "react";
import { buttonClass } from "./button-class.ts";
import { classNames } from "./class-names.ts";
import { fieldClass } from "./field-class.ts";
import { Icon } from "./icon.tsx";
import { menuPopupClass } from "./menu.tsx";
import { menuRowClass, popoverPositionerClass, popupCollisionPadding } from "./popup-rules.ts";

export interface SelectOption<Value extends string = string> {
  value: Value;
  label: string;
  disabled?: boolean;
}

export interface SelectProps<Value extends string> {
  options: readonly SelectOption<Value>[];
  /**
   * Null means controlled with nothing chosen, while undefined leaves the choice to Base UI.
   */
  value?: Value | null;
  defaultValue?: Value;
  onValueChange?: (value: Value) => void;
  /** `field` looks like a form's field, `ghost` like text that opens a list. */
  variant?: "ghost" | "field";
  placeholder?: ReactNode;
  renderOption?: (option: SelectOption<Value>) => ReactNode;
  disabled?: boolean;
  name?: string;
  id?: string;
  className?: string;
  "aria-label"?: string;
  "aria-labelledby"?: string;
}

/**
 * Put together once when the module loads, as neither look depends on props other than `variant`.
 */
const triggers = {
  ghost: buttonClass({ variant: "ghost" }, "justify-between gap-1 pr-2"),
  field: classNames(
    "inline-flex h-8 min-w-0 cursor-default items-center justify-between gap-2 pr-2 text-left select-none",
    fieldClass,
  ),
};

export function Select<Value extends string>({
  options,
  value,
  defaultValue,
  onValueChange,
  variant = "ghost",
  placeholder,
  renderOption = (option) => option.label,
  disabled,
  name,
  id,
  className,
  "aria-label": ariaLabel,
  "aria-labelledby": ariaLabelledBy,
}: SelectProps<Value>) {
  // A value that matches no option shows the placeholder, just as null does; a value whose option
  // has left the list therefore looks unchosen.
  const showChosen = (chosen: Value | null) => {
    const option = options.find((each) => each.value === chosen);
    return option ? renderOption(option) : <span className="text-muted">{placeholder}</span>;
  };
  // Base UI may report null, which is dropped here so that `onValueChange` only receives a real
  // value. `aria-labelledby` is spread in only when set, so the trigger never gets it as
  // undefined. The list opens below the trigger instead of over it. Its width is capped at 24rem,
  // but CSS lets the minimum win: under a 30rem trigger it is 30rem wide.
  return (
    <Kit.Root<Value>
      items={options}
      value={value}
      defaultValue={defaultValue}
      onValueChange={(next) => next !== null && onValueChange?.(next)}
      disabled={disabled}
      name={name}
      id={id}
    >
      <Kit.Trigger
        aria-label={ariaLabel}
        {...(ariaLabelledBy && { "aria-labelledby": ariaLabelledBy })}
        className={classNames(triggers[variant], "data-disabled:opacity-40", className)}
      >
        <span className="min-w-0 truncate">
          <Kit.Value>{showChosen}</Kit.Value>
        </span>
        <Icon icon={ChevronDown} className="size-3.5 text-muted" />
      </Kit.Trigger>
      <Kit.Portal>
        <Kit.Positioner
          alignItemWithTrigger={false}
          side="bottom"
          align={variant === "ghost" ? "end" : "start"}
          sideOffset={4}
          collisionPadding={popupCollisionPadding}
          className={popoverPositionerClass}
        >
          <Kit.Popup
            className={classNames(
              menuPopupClass,
              "max-w-[min(24rem,var(--available-width))] min-w-[max(9rem,var(--anchor-width))]",
            )}
          >
            <Options options={options} renderOption={renderOption} />
          </Kit.Popup>
        </Kit.Positioner>
      </Kit.Portal>
    </Kit.Root>
  );
}

/** A part of its own, so that a long list costs nothing until it opens. */
function Options<Value extends string>({
  options,
  renderOption,
}: Required<Pick<SelectProps<Value>, "options" | "renderOption">>) {
  // `label` gives Base UI plain text to match when someone types to find an option, whatever
  // `renderOption` draws. The box around the tick is there for unchosen rows too, so the text has
  // the same room in each row.
  return options.map((option) => (
    <Kit.Item
      key={option.value}
      value={option.value}
      label={option.label}
      disabled={option.disabled}
      className={classNames(menuRowClass)}
    >
      <Kit.ItemText className="min-w-0 flex-1 truncate">{renderOption(option)}</Kit.ItemText>
      <span className="grid size-5 shrink-0 place-items-center">
        <Kit.ItemIndicator>
          <Icon icon={Check} className="text-interactive-text" />
        </Kit.ItemIndicator>
      </span>
    </Kit.Item>
  ));
}
