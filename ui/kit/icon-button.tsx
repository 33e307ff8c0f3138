import type { ComponentProps } from "react";
import { Button } from "./button.tsx";
import type { ButtonLook } from "./button-class.ts";
import { Icon, type IconSource } from "./icon.tsx";
import { Tooltip, type TooltipProps } from "./tooltip.tsx";

export interface IconButtonProps
  extends Omit<ComponentProps<"button">, "children">,
    Omit<ButtonLook, "iconOnly"> {
  icon: IconSource;
  /** The accessible name, shown as a tooltip too. */
  label: string;
  iconSize?: "sm" | "md";
  loading?: boolean;
  /** Where the tooltip opens; `none` where the label would only repeat what stands beside it. */
  tooltip?: TooltipProps["side"] | "none";
}

export function IconButton({
  icon,
  label,
  iconSize = "sm",
  variant = "ghost",
  size = "sm",
  tooltip = "top",
  ...rest
}: IconButtonProps) {
  return (
    <Tooltip
      content={label}
      disabled={tooltip === "none"}
      side={tooltip === "none" ? "top" : tooltip}
    >
      <Button aria-label={label} {...rest} variant={variant} size={size} iconOnly>
        <Icon icon={icon} size={iconSize} />
      </Button>
    </Tooltip>
  );
}
