/*
 * Offers a row of segments of which one is chosen, with a thumb drawn behind the chosen one. It
 * works controlled through `value` or by itself from `defaultValue`; either way `selected` feeds
 * both the toggle group and the hook that handles the thumb. A press runs through `choose`, which
 * updates the own state if it is in use and then tells the caller.
 */
import { Toggle } from "@base-ui/react/toggle";
import { ToggleGroup } from "@base-ui/react/toggle-group";
import { type ComponentProps, useState } from "react";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";
import { Tooltip } from "./tooltip.tsx";
import { useSegmentThumb } from "./use-segment-thumb.ts";

export interface SegmentedItem<Value extends string> {
  value: Value;
  label: string;
  icon?: IconSource;
  disabled?: boolean;
}

export interface SegmentedControlProps<Value extends string>
  extends Omit<ComponentProps<"div">, "defaultValue" | "onChange"> {
  items: readonly SegmentedItem<Value>[];
  value?: Value;
  defaultValue?: Value;
  onValueChange?: (value: Value) => void;
  /** `icon` shows only the icons; their labels become tooltips. */
  variant?: "text" | "icon";
  size?: "md" | "sm" | "xs";
  disabled?: boolean;
}

/**
 * Each track is 2px taller than its segments and thumb, for the 1px padding above and below: `md`
 * is 32px around 30px, `sm` 28px around 26px, `xs` 24px around 22px. Change the three tables
 * together.
 */
const heights = { md: "h-8", sm: "h-7", xs: "h-6" };
const segmentSizes = {
  md: "h-7.5 px-2.5 text-base [&_svg]:size-4",
  sm: "h-6.5 px-2 text-sm [&_svg]:size-3.5",
  xs: "h-5.5 px-2 text-xs [&_svg]:size-3.5",
};
const thumbSizes = { md: "h-7.5", sm: "h-6.5", xs: "h-5.5" };

export function SegmentedControl<Value extends string>({
  items,
  value,
  defaultValue,
  onValueChange,
  variant = "text",
  size = "md",
  disabled = false,
  className,
  ...rest
}: SegmentedControlProps<Value>) {
  // Read on mount only; without a default the first item is chosen, and with no items nothing is.
  const [own, setOwn] = useState(defaultValue ?? items[0]?.value);
  const selected = value ?? own;
  // The index is -1 when no item has the selected value.
  const thumb = useSegmentThumb(
    items.findIndex((item) => item.value === selected),
    items,
  );

  const choose = ([next]: Value[]) => {
    // The group reports an empty choice when the chosen segment is pressed again.
    if (next === undefined) return;
    // When controlled, the choice moves only once the caller passes the new `value`.
    if (value === undefined) setOwn(next);
    onValueChange?.(next);
  };

  return (
    <ToggleGroup<Value>
      {...rest}
      ref={thumb.groupRef}
      value={selected === undefined ? [] : [selected]}
      onValueChange={choose}
      disabled={disabled}
      className={classNames(
        "relative inline-flex shrink-0 items-center rounded-md bg-segmented-track p-px data-disabled:opacity-40",
        heights[size],
        className,
      )}
    >
      <span
        ref={thumb.thumbRef}
        aria-hidden
        hidden
        className={classNames(
          "pointer-events-none absolute left-0 rounded-[7px] bg-segmented-thumb shadow-raised",
          "data-ready:transition-[width,translate] data-ready:duration-160",
          thumbSizes[size],
        )}
      />
      {items.map((item) => {
        // An item without an icon keeps its text even in the `icon` variant, so no segment is
        // blank.
        const iconOnly = variant === "icon" && item.icon !== undefined;
        // `relative` keeps the segment painted above the absolutely placed thumb, which comes
        // earlier in the DOM. A disabled item fades only while the group is enabled; otherwise
        // both opacities would multiply to 0.4 × 0.4 = 0.16.
        const segment = (
          <Toggle
            key={item.value}
            value={item.value}
            disabled={item.disabled}
            data-segment=""
            aria-label={iconOnly ? item.label : undefined}
            className={classNames(
              "relative inline-flex flex-1 cursor-default items-center justify-center gap-1.5 rounded-[7px] font-medium whitespace-nowrap text-muted transition-colors select-none",
              "hover:text-primary data-pressed:text-primary data-disabled:pointer-events-none",
              segmentSizes[size],
              item.disabled && !disabled && "opacity-40",
            )}
          >
            {item.icon && <Icon icon={item.icon} />}
            {!iconOnly && item.label}
          </Toggle>
        );
        return iconOnly ? (
          <Tooltip key={item.value} content={item.label}>
            {segment}
          </Tooltip>
        ) : (
          segment
        );
      })}
    </ToggleGroup>
  );
}
